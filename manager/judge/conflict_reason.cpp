#include <algorithm>
#include <tuple>

#include "judge/conflict.h"
#include "judge/opposed_constraints.h"
#include "linked/linked_nodes.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/each_node.h"
#include "nodes/set_g_node.h"

// Whether a conflict is over-constrained or has a wrong value, and which geometry is to blame for it.

namespace {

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
