/*
 * Builds the record of constraints that can't all hold, picks those to set aside, and finds the
 * reason and the geometry to report. The constructor puts the minimal conflict set first, and the
 * reason is judged by that part alone. Some constraints have to be set aside before the geometry
 * is looked for, as it is taken from the first of them. Whether there are too many constraints,
 * whatever their values, is found once and stored; a later check of the reason only looks again at
 * which values are rigid.
 */
#include "judge/conflict.h"

#include <algorithm>
#include <iterator>
#include <numeric>
#include <ranges>
#include <tuple>
#include <unordered_set>
#include <utility>

#include "judge/opposed_constraints.h"
#include "linked/linked_nodes.h"
#include "model/frustum.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/each_node.h"
#include "nodes/quantities/r_node.h"
#include "nodes/set_g_node.h"
#include "preproc/offset_network.h"
#include "preproc/parallel_registry.h"

namespace {

using constraints = std::vector<HXL3_v_node*>;

bool contains(const constraints& some, const HXL3_v_node* v) { return std::ranges::count(some, v) > 0; }

// Two radii match if they ask the same geometry for equal values. A radius and a dimension never
// match.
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

// Null stands for no group, not for a group of its own. Callers have to rule it out before they
// compare, or all constraints without a group would belong together.
void* HXL3_group_of(HXL3_v_node& v) {
  return v.as_d_node() && !v.is_internal() ? HXL3_frustum::HXL3_dimension_group(v.application_pointer())
                                           : nullptr;
}

HXL3_linked_nodes HXL3_with_nodes(constraints some) {
  const std::unordered_set<HXL3_basic_g_node*> joined = HXL3_nodes_at(some);
  HXL3_linked_nodes found{{joined.begin(), joined.end()}, std::move(some)};
  // The order of a set of pointers may change from run to run. Sorting by number makes the result
  // repeatable.
  std::ranges::sort(found.nodes, {}, &HXL3_basic_g_node::number);
  return found;
}

// If minimal is a, b and b2, a duplicate of b, and c is grouped with a, the list becomes a, b, b2,
// c with a minimal_size of 2.
HXL3_conflict::HXL3_conflict(std::vector<HXL3_v_node*> minimal, const HXL3_linked_nodes& component) {
  for (HXL3_v_node* v : minimal)  // internal constraints end with the evaluation
    if (!v->is_internal() && !has_duplicate_in(constraints, *v)) constraints.push_back(v);
  minimal_size = constraints.size();
  // Compares with the growing list, so a later duplicate of a duplicate is found as well.
  for (HXL3_v_node* v : component.constraints)
    if (!v->is_internal() && !contains(constraints, v) && has_duplicate_in(constraints, *v))
      constraints.push_back(v);
  // Collected after the duplicates were added, so their groups come along too.
  std::unordered_set<void*> groups;
  for (HXL3_v_node* v : constraints) groups.insert(HXL3_group_of(*v));
  groups.erase(nullptr);
  for (HXL3_v_node* v : component.constraints)
    if (!groups.empty() && groups.contains(HXL3_group_of(*v)) && !contains(constraints, v))
      constraints.push_back(v);
}

// The culprit should be one of constraints, otherwise set_aside may stay empty, and find_geometry
// reads its first element.
void HXL3_conflict::set_aside_with(HXL3_v_node& culprit) {
  void* const group = HXL3_group_of(culprit);
  set_aside.clear();
  std::ranges::copy_if(constraints, std::back_inserter(set_aside), [&](HXL3_v_node* v) {
    return v == &culprit || are_duplicates(*v, culprit) || (group && HXL3_group_of(*v) == group);
  });
}

// --- Reported to the application ---

namespace {

// Geometry with a radius has one more freedom than its place gives it. Nodes that are neither sets
// nor geometry count as a single number.
int freedoms_of(HXL3_basic_g_node* node) {
  if (const HXL3_set_g_node* set = node->as_set_g_node()) return set->dof_count();
  const HXL3_g_node* g = node->as_any_g_node();
  return g ? g->geometry->n_dof() + int{g->geometry->has_radius()} : 1;
}

// Along a common direction, the last length of a cycle follows from the others.
bool have_cycle_along(const HXL3_parallel_class& direction,
                      const std::vector<HXL3_feature_relation>& relations) {
  // Places with the same label are already connected. Relations 0-1, 1-2 and 0-2 turn the labels
  // 0, 1, 2 into 0, 0, 2, then 0, 0, 0, and the third one finds equal labels: it closes a cycle.
  std::vector<int> component_of(direction.places().size());
  std::iota(component_of.begin(), component_of.end(), 0);
  return std::ranges::any_of(relations, [&](const HXL3_feature_relation& each) {
    // Between points or lines, a gap other than 0 fixes a distance, but not its share along this
    // direction.
    const bool is_exact = each.gap == 0.0 || each.has(HXL3_feature::shape::plane);
    if (!is_exact || !HXL3_has_gap_along(each, direction)) return false;
    // These have to be copies: replace overwrites the very elements that they are read from.
    const int first = component_of[direction.number_of(each.ends[0].body)],
              second = component_of[direction.number_of(each.ends[1].body)];
    std::ranges::replace(component_of, second, first);
    return first == second;
  });
}

// Whether parallel constraints determine an angle or a length that another constraint asks for. The equations
// don't show it where the conflict has left the bodies leaning.
bool is_any_implied(const HXL3_linked_nodes& conflict) {
  std::vector<HXL3_feature_relation> relations = HXL3_find_feature_relations(conflict.as_bodies());
  // Parallel relations go first, so that directions are already shared when the other angles are
  // looked at.
  std::ranges::stable_partition(relations, [](const auto& each) { return each.angle == 0.0; });
  HXL3_parallel_registry directions;
  bool are_consistent = true;
  for (const HXL3_feature_relation& each : relations) {
    if (!each.angle) continue;
    const std::size_t first = directions.number_of(each.ends[0]), second = directions.number_of(each.ends[1]);
    const auto has_both = [&](const HXL3_parallel_class::place& there) {
      return directions.all()[second].on(there.body) != nullptr;
    };
    // A body that has both directions already fixes the angle between them. If A is parallel to B
    // and B to C, both ends of a relation between A and C are in one class, so it is implied.
    if (std::ranges::any_of(directions.all()[first].places(), has_both)) return true;
    // The call stands before the && so that it also runs for relations after an inconsistent one.
    are_consistent = directions.find({each}) && are_consistent;
  }
  return are_consistent && std::ranges::any_of(directions.all(), [&relations](const auto& direction) {
           return have_cycle_along(direction, relations);
         });
}

// Radii have a value. Logical dimensions and HXL3_EQUAL_PARAMETER have none that could be changed.
bool has_value(HXL3_v_node* v) {
  const HXL3_d_node* d = v->as_d_node();
  return !d || !(d->is_logical() || d->is_dimension(HXL3_EQUAL_PARAMETER));
}

bool is_about_points(HXL3_v_node* v) {
  const HXL3_d_node* d = v->as_d_node();
  return d && !d->variable_link && HXL3_is_about_points(*d);
}

// One of them is redundant, or there is no value that could be changed.
bool is_over_constrained(const HXL3_linked_nodes& conflict) {
  // The count comes first because it is cheap: 5 constraints on nodes with 3 and 1 freedoms are
  // too many, whatever the equations say.
  const auto freedoms = conflict.nodes | std::views::transform(freedoms_of);
  if (std::ssize(conflict.constraints) > std::accumulate(freedoms.begin(), freedoms.end(), 0) ||
      is_any_implied(conflict))
    return true;
  if (std::ranges::all_of(conflict.constraints, is_about_points)) return HXL3_are_points_dependent(conflict);
  return std::ranges::none_of(conflict.constraints, has_value) || HXL3_are_dependent(conflict);
}

}  // namespace

void HXL3_conflict::find_reason() {
  // Without duplicates and group members, as a duplicate is redundant by itself and would make the
  // conflict seem over-constrained.
  const HXL3_linked_nodes minimal =
      HXL3_with_nodes({constraints.begin(), constraints.begin() + minimal_size});
  is_over_constrained_ = is_over_constrained(minimal);
  reason = present_reason();
}

bool HXL3_conflict::is_reason_valid() const { return reason == present_reason(); }

// The application won't change rigid values. If the conflict has no other value, there is a constraint too
// many.
HXL3_blame HXL3_conflict::present_reason() const {
  const auto is_rigid = [](HXL3_v_node* v) { return v->as_d_node() && v->as_d_node()->is_rigid(); };
  const auto is_binding = [&](HXL3_v_node* v) { return is_rigid(v) || !has_value(v); };
  const auto minimal = constraints | std::views::take(minimal_size);
  // A rigid distance with a coincidence leaves nothing to change, so there is one too many. One
  // more distance that isn't rigid, or a radius, makes the value to blame. Without any rigid value
  // this test doesn't apply.
  const bool are_values_rigid =
      std::ranges::any_of(minimal, is_rigid) && std::ranges::all_of(minimal, is_binding);
  return is_over_constrained_ || are_values_rigid ? HXL3_blame::one_too_many : HXL3_blame::value;
}

// The end of the culprit with the fewest constraints. Of equal ones, the youngest.
void HXL3_conflict::find_geometry() {
  // The smallest rank wins. Geometry comes before other nodes because false is less than true, and
  // the negated number prefers the later node: of 4 and 9 with equal degrees, 9 is chosen.
  const auto rank = [](HXL3_basic_g_node* node) {
    HXL3_g_node* const body = node->as_any_g_node();
    int degree = 0;
    const auto count = [&degree](const HXL3_d_node&) { ++degree; };
    if (body)
      HXL3_for_each_in_body(*body, [&](const HXL3_g_node& each) { HXL3_for_each_d_node_at(each, count); });
    return std::tuple(body == nullptr, degree, -node->number);
  };
  const std::vector<HXL3_basic_g_node*> ends = HXL3_nodes_at(*set_aside.front());
  geometry = ends.empty() ? nullptr : *std::ranges::min_element(ends, {}, rank);
}
