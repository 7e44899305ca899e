/*
 * Collects unknowns, constraints and boundary nodes by a walk that asks these methods what to
 * record and where to go on. Free nodes with a known radius are held back, and go on only if the
 * walk also comes to them by their rigid set or an open dimension. `gather` has to start the walk,
 * since it alone takes up the nodes held back.
 */
#include "search/subdiagram_visitor.h"

#include <algorithm>

#include "nodes/dimensions/renormalise_d_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/equal_size.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"

// Equal radii don't tie bodies together. But where the group holds a member in any other way too, all of its
// constraints count.
void HXL3_subdiagram_data::gather(HXL3_basic_g_node& start) {
  walk_to(start);
  // Going on from one node can reach others that were held back, so this repeats until a round
  // releases none.
  for (bool goes_on = true; goes_on;) {
    const auto reached = std::ranges::partition(
        known_radii_, [this](const HXL3_g_node* node) { return !is_reached_itself(*node); });
    // Copied and erased before the walk, because `visit` may append to `known_radii_` and
    // invalidate the range.
    const std::vector<HXL3_g_node*> ahead(reached.begin(), reached.end());
    known_radii_.erase(reached.begin(), reached.end());
    for (HXL3_g_node* node : ahead) node->walk_on(*this, nullptr);
    goes_on = !ahead.empty();
  }
}

bool HXL3_subdiagram_data::is_reached_itself(const HXL3_g_node& node) const {
  if (node.is_in_rigid_set() && has_entered(*node.rigid_set())) return true;
  for (const HXL3_h_node& half : HXL3_open_h_nodes(node))
    if (has_entered(half.d_node())) return true;
  return false;
}

bool HXL3_subdiagram_data::visit(HXL3_g_node& node) {
  if (node.solve_state == HXL3_solve_state::solved) return false;
  const bool is_free = !node.level_not_0();
  bool has_known_radius = false;
  for (HXL3_hr_node& entry : HXL3_live_entries(node.radius_entries)) {
    v_nodes.append(&entry.r_node);
    has_known_radius |= is_free && entry.r_node.ends_known();
  }
  const bool is_unknown = is_free && !node.is_known();
  // A free circle outside a rigid set, not yet known but with a radius entry whose ends are known,
  // goes into `boundary`, `g_nodes` and `known_radii_` alike, and the walk halts at it.
  if (has_known_radius || !is_unknown) boundary.append(&node);
  if (is_unknown && !node.is_in_rigid_set()) g_nodes.append(&node);
  if (is_unknown && has_known_radius) known_radii_.push_back(&node);
  return is_unknown && !has_known_radius;
}

bool HXL3_subdiagram_data::visit_owner(HXL3_variable_g_node& variable) {
  if (variable.solve_state == HXL3_solve_state::solved) return false;
  const HXL3_v_node* main_node = variable.main_node();
  (main_node && main_node->ends_known() ? boundary : g_nodes).append(&variable);
  // The walk goes on even from a variable that was put in the boundary, unlike at known geometry.
  return true;
}

bool HXL3_subdiagram_data::visit_equation(HXL3_e_node& equation) {
  if (equation.is_solved()) return false;
  v_nodes.append(&equation);
  return true;
}

bool HXL3_subdiagram_data::visit_equal_group(HXL3_equal_size& group, HXL3_v_node&) {
  if (group.is_taken_out()) return false;
  g_nodes.append(&group);
  return true;
}

bool HXL3_subdiagram_data::cross_edge(HXL3_h_node& half) {
  const bool is_used = half.state() == HXL3_h_state::used || half.partner()->state() == HXL3_h_state::used;
  if (is_used || half.owner()->solve_state == HXL3_solve_state::solved) return false;
  // Recorded before the far end is visited, so a constraint that leads to known geometry is kept.
  // `enter` prevents a second record when the walk comes from the other end.
  if (enter(half.d_node())) v_nodes.append(&half.d_node());
  return true;
}

HXL3_g_node* HXL3_subdiagram_data::edge_target(HXL3_h_node& half) {
  HXL3_d_node& d = half.d_node();
  const HXL3_d_node* next = follow_sets_ ? d.next_renormalised() : nullptr;
  if (!next || next->is_within_set()) return nullptr;
  // Keeps to the same end: from the first half it is the first node of the renormalised dimension,
  // otherwise the second.
  return &half == &d.h_node_1() ? next->g_node_1() : next->g_node_2();
}

bool HXL3_subdiagram_data::cross_to_member(HXL3_g_node& copy) {
  return follow_sets_ && !copy.is_in_rigid_set();
}
// The parent is tested and not the copy, so `copy` must have one.
bool HXL3_subdiagram_data::cross_to_outer(HXL3_g_node& copy) { return cross_to_member(*copy.split_parent()); }

bool HXL3_subdiagram_data::cross_relation(HXL3_cf_node& link) { return link.is_live(); }
bool HXL3_subdiagram_data::cross_use(HXL3_cf_node& link) { return link.is_live(); }
