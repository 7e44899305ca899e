#include "search/verdict_visitors.h"

#include "nodes/dimensions/renormalise_d_node.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/equal_size.h"
#include "nodes/quantities/variable_g_node.h"
#include "nodes/set_g_node.h"

namespace {

bool is_to_be_placed(const HXL3_basic_g_node& node) { return node.solve_state == HXL3_solve_state::solved; }

bool has_moved_with(const HXL3_d_node& d, const HXL3_g_node& node) {
  const HXL3_transform_3d& motion = node.geometry->current_transform();
  return d.is_purely_angular() ? !motion.rotation_is_identity(HXL3_strict) : !motion.is_identity(HXL3_strict);
}

}  // namespace

// --- Not changed ---

bool HXL3_not_changed_data::visit(HXL3_g_node& node) {
  if (is_to_be_placed(node)) return false;
  node.discard_change();
  return true;
}

bool HXL3_not_changed_data::visit_owner(HXL3_variable_g_node& variable) {
  if (is_to_be_placed(variable)) return false;
  variable.discard_change();
  return true;
}

bool HXL3_not_changed_data::visit_equation(HXL3_e_node& equation) {
  equation.lower_status(HXL3_solve_state::not_changed);
  return true;
}

bool HXL3_not_changed_data::visit_equal_group(HXL3_equal_size& group, HXL3_v_node&) {
  group.lower_solve_state(HXL3_solve_state::not_changed);
  return true;
}

bool HXL3_not_changed_data::cross_edge(HXL3_h_node& half) {
  HXL3_d_node& d = half.d_node();
  const HXL3_g_node& far = *half.partner()->owner();
  if (is_to_be_placed(far)) return false;
  d.lower_status(HXL3_solve_state::not_changed);
  if (HXL3_set_g_node* set = d.common_rigid_set()) set->discard_change();
  if (one_level_) return false;
  // What this geometry was placed from is only concerned if it has moved.
  return half.partner()->state() != HXL3_h_state::used || (!far.level_not_0() && has_moved_with(d, far));
}

HXL3_g_node* HXL3_not_changed_data::edge_target(HXL3_h_node& half) {
  const HXL3_d_node* next = half.d_node().next_renormalised();
  return next && next->is_within_set() ? next->g_node_1() : nullptr;
}

bool HXL3_not_changed_data::cross_to_outer(HXL3_g_node& copy) { return copy.split_done(); }

// --- Not consistent ---

// Where a verdict as grave as this one has passed before, all that lies behind has heard it.
bool HXL3_not_consistent_data::visit(HXL3_g_node& node) {
  if (node.passed_verdict <= verdict_) return false;
  node.passed_verdict = verdict_;
  return true;
}

bool HXL3_not_consistent_data::visit_owner(HXL3_variable_g_node& variable) {
  variable.lower_solve_state(verdict_);
  return true;
}

bool HXL3_not_consistent_data::visit_equation(HXL3_e_node& equation) {
  equation.lower_status(verdict_);
  return true;
}

// The last free member was placed first, and the others took over its value.
bool HXL3_not_consistent_data::visit_equal_group(HXL3_equal_size& group, HXL3_v_node& arrival) {
  const HXL3_v_node* last = group.single_free_member();
  if (!last || last == &arrival) return false;
  group.lower_solve_state(verdict_);
  return true;
}

bool HXL3_not_consistent_data::cross_equal_member(HXL3_equal_size& group, HXL3_v_node& member) {
  return group.single_free_member() == &member;
}

// The far end has met the constraints that it was placed by, so the verdict stops there.
bool HXL3_not_consistent_data::cross_edge(HXL3_h_node& half) {
  HXL3_d_node& d = half.d_node();
  const bool was_placed_from_far = half.is_open() && half.partner()->state() == HXL3_h_state::used;
  if (was_placed_from_far) {
    d.lower_status(verdict_);
    if (d.depends_on(*half.owner())) half.owner()->lower_radius_statuses(verdict_);
  }
  return d.is_renormalised() && static_cast<HXL3_renormalise_d_node&>(d).is_active();
}

// Across a split, once the other member of the ring carries the constraint (renormalise_d_node.h).
HXL3_g_node* HXL3_not_consistent_data::edge_target(HXL3_h_node& half) {
  HXL3_renormalise_d_node* next = half.d_node().next_renormalised();
  const bool is_retired = next && !static_cast<HXL3_renormalise_d_node&>(half.d_node()).is_active();
  return is_retired && next->is_active() ? next->g_node_1() : nullptr;
}

// A constraint that has been used has taken its value from the variable, and its link is retired. Over a live
// link the variable was found from the constraint.
bool HXL3_not_consistent_data::cross_relation(HXL3_cf_node& link) { return !link.is_live(); }
bool HXL3_not_consistent_data::cross_use(HXL3_cf_node& link) { return link.is_live(); }
