#include "resolve/implied_link.h"

#include <vector>

#include "decompose/set_g_node.h"
#include "nodes/renormalise_d_node.h"
#include "resolve/repeated_constraint.h"
#include "resolve/resolving_trees.h"
#include "search/reached_nodes.h"

namespace {

// Geometry that stands for an end of the link in some other body. Fixed geometry is one body. What the set
// says of its members is no longer true when they leave it, nor may be what is only checked.
struct counterpart {
  const HXL3_set_g_node* body;
  HXL3_g_node* node;
};

std::vector<counterpart> counterparts(HXL3_g_node& end, const HXL3_d_node& link, const HXL3_set_g_node& set) {
  const auto joins = [&](const HXL3_h_node& half) {
    const HXL3_d_node& d = half.d_node();
    const HXL3_h_node& far = *half.partner();
    const bool is_inside = half.rigid_set() == &set && far.rigid_set() == &set;
    const bool is_only_checked =
        half.state() == HXL3_h_state::pending || far.state() == HXL3_h_state::pending;
    return &d != &link && !is_inside && !is_only_checked && !half.owner()->level_not_0() &&
           (link.is_purely_angular() ? d.fixes_direction() : d.makes_identical());
  };
  std::vector<counterpart> found;
  int count = 0;
  for (HXL3_g_node& node : HXL3_reached_nodes(end, joins)) {
    if (++count > HXL3_most_relatives) break;
    if (node.level() == HXL3_level::fixed)
      found.push_back({nullptr, &node});
    else if (node.is_in_rigid_set() && node.rigid_set() != &set)
      found.push_back({node.rigid_set(), &node});
  }
  return found;
}

// Whether the geometry of the other body stands to each other as the ends of the link do in the set.
bool stand_alike(const HXL3_d_node& link, const HXL3_g_node& a, const HXL3_g_node& b) {
  if (link.is_logical()) return HXL3_constraint_satisfied(a, b, link);
  const HXL3_measured what = link.is_purely_angular() ? HXL3_measured::angle : HXL3_measured::distance;
  return HXL3_pairs_measure_alike(*link.g_node_1(), *link.g_node_2(), a, b, what);
}

bool holds_in_common_body(HXL3_d_node& link, const HXL3_set_g_node& set) {
  HXL3_g_node &a = *link.g_node_1(), &b = *link.g_node_2();
  const std::vector<counterpart> of_a = counterparts(a, link, set), of_b = counterparts(b, link, set);
  for (const counterpart& first : of_a)
    for (const counterpart& second : of_b)
      if (first.body == second.body && stand_alike(link, *first.node, *second.node)) return true;
  return false;
}

}  // namespace

namespace {

// What makes its ends parallel, or identical, would lead from one to the other itself.
bool is_repeated(HXL3_d_node& link) {
  const bool is_parallel = link.is_dimension(HXL3_PARALLEL);
  if (!is_parallel && !link.makes_identical())
    return HXL3_implied_through_group(link) != HXL3_repetition::none;
  const auto joins = [&](const HXL3_h_node& half) {
    const HXL3_d_node& d = half.d_node();
    return &d != &link && half.is_open() && !half.owner()->level_not_0() &&
           (is_parallel ? d.is_dimension(HXL3_PARALLEL) : d.makes_identical());
  };
  int count = 0;
  for (const HXL3_g_node& node : HXL3_reached_nodes(*link.g_node_1(), joins)) {
    if (&node == link.g_node_2()) return true;
    if (++count > HXL3_most_relatives) break;
  }
  return false;
}

}  // namespace

bool HXL3_link_is_implied(HXL3_g_node& a, HXL3_g_node& b, std::int32_t type, const HXL3_set_g_node& set,
                          HXL3_node_list& dimensions) {
  HXL3_d_node& link = HXL3_make_renormalise_d_node(a, b, dimensions, type);
  link.set_quiet();
  const bool is_implied = is_repeated(link) || holds_in_common_body(link, set);
  link.destroy();
  return is_implied;
}
