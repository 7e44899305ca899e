#include "judge/conflict.h"

#include <algorithm>
#include <iterator>
#include <unordered_set>
#include <utility>

#include "linked/linked_nodes.h"
#include "model/frustum.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/quantities/r_node.h"

namespace {

using constraints = std::vector<HXL3_v_node*>;

bool contains(const constraints& some, const HXL3_v_node* v) { return std::ranges::count(some, v) > 0; }

bool are_duplicates(HXL3_v_node& a, HXL3_v_node& b) {
  if (const HXL3_r_node* r = a.as_r_node(), *other = b.as_r_node(); r && other)
    return &r->g_node() == &other->g_node() &&
           HXL3_equal_lengths(r->required_value(), other->required_value());
  return a.as_d_node() && b.as_d_node() && HXL3_are_duplicates(*a.as_d_node(), *b.as_d_node());
}

bool has_duplicate_in(const constraints& some, HXL3_v_node& v) {
  return std::ranges::any_of(some, [&v](HXL3_v_node* each) { return are_duplicates(*each, v); });
}

}  // namespace

void* HXL3_group_of(HXL3_v_node& v) {
  return v.as_d_node() && !v.is_internal() ? HXL3_frustum::HXL3_dimension_group(v.application_pointer())
                                           : nullptr;
}

HXL3_linked_nodes HXL3_with_nodes(constraints some) {
  const std::unordered_set<HXL3_basic_g_node*> joined = HXL3_nodes_at(some);
  HXL3_linked_nodes found{{joined.begin(), joined.end()}, std::move(some)};
  std::ranges::sort(found.nodes, {}, &HXL3_basic_g_node::number);
  return found;
}

HXL3_conflict::HXL3_conflict(std::vector<HXL3_v_node*> minimal, const HXL3_linked_nodes& component) {
  for (HXL3_v_node* v : minimal)  // internal constraints end with the evaluation
    if (!v->is_internal() && !has_duplicate_in(constraints, *v)) constraints.push_back(v);
  minimal_size = constraints.size();
  for (HXL3_v_node* v : component.constraints)
    if (!v->is_internal() && !contains(constraints, v) && has_duplicate_in(constraints, *v))
      constraints.push_back(v);
  std::unordered_set<void*> groups;
  for (HXL3_v_node* v : constraints) groups.insert(HXL3_group_of(*v));
  groups.erase(nullptr);
  for (HXL3_v_node* v : component.constraints)
    if (!groups.empty() && groups.contains(HXL3_group_of(*v)) && !contains(constraints, v))
      constraints.push_back(v);
}

void HXL3_conflict::set_aside_with(HXL3_v_node& culprit) {
  void* const group = HXL3_group_of(culprit);
  set_aside.clear();
  std::ranges::copy_if(constraints, std::back_inserter(set_aside), [&](HXL3_v_node* v) {
    return v == &culprit || are_duplicates(*v, culprit) || (group && HXL3_group_of(*v) == group);
  });
}
