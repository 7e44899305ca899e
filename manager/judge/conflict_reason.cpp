#include <algorithm>
#include <numeric>
#include <ranges>
#include <tuple>

#include "judge/conflict.h"
#include "judge/opposed_constraints.h"
#include "linked/linked_nodes.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/each_node.h"
#include "nodes/set_g_node.h"
#include "preproc/line_up.h"
#include "preproc/parallel_registry.h"

// Whether a conflict is over-constrained or has a wrong value, and which geometry is to blame for it.

namespace {

int freedoms_of(HXL3_basic_g_node* node) {
  if (const HXL3_set_g_node* set = node->as_set_g_node()) return set->dof_count();
  const HXL3_g_node* g = node->as_any_g_node();
  return g ? g->geometry->n_dof() + int{g->geometry->has_radius()} : 1;
}

bool has_more_constraints_than_freedoms(const HXL3_linked_nodes& conflict) {
  const auto freedoms = conflict.nodes | std::views::transform(freedoms_of);
  return std::ssize(conflict.constraints) > std::accumulate(freedoms.begin(), freedoms.end(), 0);
}

// Parallel constraints take more rotations than the bodies have.
bool are_rotations_over_constrained(const HXL3_linked_nodes& conflict) {
  int left = 0;
  for (HXL3_basic_g_node* node : conflict.nodes)
    if (const HXL3_g_node* g = node->as_any_g_node())
      left += node->as_set_g_node() ? 3 : g->geometry->n_rotation_dof();
  for (HXL3_v_node* v : conflict.constraints)
    if (const HXL3_d_node* d = v->as_d_node(); d && d->implies_parallel()) left -= 2;
  const auto is_known = [](HXL3_g_node* end) { return end && !HXL3_free_body_of(*end); };
  const auto is_held = [&is_known](HXL3_v_node* v) {
    const HXL3_d_node* d = v->as_d_node();
    return !d || d->angle_axis() || std::ranges::any_of(HXL3_ends_of(*d), is_known);
  };
  const auto is_set = [](HXL3_basic_g_node* node) { return node->as_set_g_node() != nullptr; };
  if (std::ranges::none_of(conflict.constraints, is_held) && std::ranges::any_of(conflict.nodes, is_set))
    left -= 3;  // all can turn together
  return left < 0;
}

// Lengths along a common direction form a cycle: one of them follows from the others.
bool form_a_cycle(const std::vector<HXL3_certain_tie>& ties, const HXL3_parallel_class& along) {
  std::vector<int> component_of(along.places().size());
  std::iota(component_of.begin(), component_of.end(), 0);
  return std::ranges::any_of(ties, [&](const HXL3_certain_tie& each) {
    const bool is_exact = each.gap == 0.0 || each.has(HXL3_certain_tie::shape::plane);
    if (!is_exact || !HXL3_counts_along(each, along)) return false;
    const int first = component_of[along.number_of(each.ends[0].on)],
              second = component_of[along.number_of(each.ends[1].on)];
    std::ranges::replace(component_of, second, first);
    return first == second;
  });
}

// An angle or a length between parallel planes and lines that others determine.
bool is_any_determined_by_others(const HXL3_linked_nodes& conflict) {
  HXL3_parallel_registry shared;
  std::vector<HXL3_certain_tie> ties = HXL3_find_certain_ties(conflict.with_numbers());
  std::ranges::stable_partition(ties, [](const HXL3_certain_tie& each) { return each.angle == 0.0; });
  bool are_consistent = true;
  const bool is_parallel_anyway = std::ranges::any_of(ties, [&](const HXL3_certain_tie& each) {
    if (!each.angle) return false;
    const std::size_t first = shared.number_of(each.ends[0]), second = shared.number_of(each.ends[1]);
    const auto is_second_there = [&shared, second](const HXL3_parallel_class::place& there) {
      return shared.all()[second].on(there.body) != nullptr;
    };
    if (std::ranges::any_of(shared.all()[first].places(), is_second_there)) return true;
    are_consistent = shared.find({each}) && are_consistent;
    return false;
  });
  const auto have_cycle = [&ties](const HXL3_parallel_class& along) { return form_a_cycle(ties, along); };
  return is_parallel_anyway || (are_consistent && std::ranges::any_of(shared.all(), have_cycle));
}

bool is_about_points(HXL3_v_node* v) {
  const HXL3_d_node* d = v->as_d_node();
  return d && !d->variable_link && HXL3_is_about_points(*d);
}

bool has_value(HXL3_v_node* v) {
  const HXL3_d_node* d = v->as_d_node();
  return !d || !(d->is_logical() || d->is_dimension(HXL3_EQUAL_PARAMETER));
}

// One of them is redundant, or there is no value that could be changed.
bool is_over_constrained(const HXL3_linked_nodes& conflict) {
  if (has_more_constraints_than_freedoms(conflict) || are_rotations_over_constrained(conflict) ||
      is_any_determined_by_others(conflict))
    return true;
  if (std::ranges::all_of(conflict.constraints, is_about_points)) return HXL3_hold_points_twice(conflict);
  return std::ranges::none_of(conflict.constraints, has_value) || HXL3_take_freedoms_twice(conflict);
}

}  // namespace

void HXL3_conflict::find_reason() {
  const HXL3_linked_nodes minimal =
      HXL3_with_nodes({constraints.begin(), constraints.begin() + minimal_size});
  reason = is_over_constrained(minimal) ? HXL3_blame::one_too_many : HXL3_blame::value;
}

// Of the ends of what is set aside: the one with the fewest constraints, or the youngest.
void HXL3_conflict::find_geometry() {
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
