#include <optional>
#include <span>
#include <vector>

#include "closed_forms/fixed_constraint_list.h"
#include "foundation/resolution_statistics.h"
#include "graph/resolve/set_members.h"
#include "model/dimension_help_points.h"
#include "nodes/dimensions/renormalise_d_node.h"
#include "nodes/quantities/entry_nodes.h"
#include "nodes/quantities/r_node.h"
#include "nodes/set_g_node.h"
#include "place/place_body.h"

// A geometry that was resolved is placed here, after everything that it depends on.

namespace {

HXL3_resolution_statistics& statistics() { return *HXL3_current_globals().statistics; }

}  // namespace

bool HXL3_g_node::compute_position(bool propagate) {
  if (is_marker() || freedom_status.code == goes_along) return true;
  reopen_dimensions();
  if (solve_state != HXL3_solve_state::solved) return true;

  const bool is_placed =
      is_in_rigid_set() ? HXL3_place_set_member(*rigid_set(), *this) : place_by_constraints(propagate);
  if (is_placed) close_resolution();
  return is_placed;
}

namespace {

// What can still move is placed from where those of its neighbours take it that have moved.
void go_with_neighbours(HXL3_g_node& node) {
  std::optional<HXL3_transform_3d> motion;
  for (const HXL3_h_node& half : HXL3_open_h_nodes(node)) {
    HXL3_g_node& neighbour = *half.partner()->owner();
    const HXL3_set_g_node* set = neighbour.rigid_set();
    const HXL3_transform_3d own = set ? set->member_transform(neighbour) : neighbour.geometry->step_motion();
    if (!own.is_identity()) motion = motion ? HXL3_transform_3d::midway(*motion, own) : own;
  }
  if (motion) node.geometry->apply_current(*motion);
}

// By the closed form for its kind, and on the side that was found out before. None where there is no such
// form.
std::optional<bool> place_in_closed_form(HXL3_g_node& node, std::span<HXL3_h_node* const> constraints) {
  HXL3_fixed_constraint_list list(*node.geometry, node.radius_entries.is_empty(), &node.freedom_status);
  bool are_sides_new = false;  // across a split: only now is it known on which side the geometry lies
  for (HXL3_h_node* half : constraints) {
    HXL3_d_node& d = half->d_node();
    if (!list.collect(node, *half)) return {};
    are_sides_new |= d.is_renormalised() && !d.next_renormalised()->common_rigid_set();
  }
  if (are_sides_new) {
    node.freedom_status = list.freedom_status();
    list.choose(node.freedom_status);
  }
  const HXL3_closed_form found = list.solve();
  if (found == HXL3_closed_form::needs_iteration) return {};
  statistics().closed_form += found == HXL3_closed_form::placed;
  return found == HXL3_closed_form::placed;
}

bool place_by_open_constraints(HXL3_g_node& node) {
  std::vector<HXL3_h_node*> halves;
  std::vector<HXL3_d_node*> constraints;
  for (HXL3_h_node& half : HXL3_open_h_nodes(node)) {
    HXL3_d_node& d = half.d_node();
    if (HXL3_dimension_data* data = d.dimension_data())
      HXL3_initialise_help_points(*data, *d.g_node_1()->geometry, *d.g_node_2()->geometry);
    if (d.dimension_type() == HXL3_SHARED_PARAMETER || d.is_dependence()) continue;
    halves.push_back(&half);
    constraints.push_back(&d);
  }
  if (node.is_first_of_dependence()) {
    node.reset_subtree(true);
    return true;
  }
  if (const std::optional<bool> found = place_in_closed_form(node, halves)) return *found;
  ++statistics().set_and_local_systems;
  HXL3_placed found = HXL3_place_body(node, constraints);
  if (found == HXL3_placed::loose) found = HXL3_place_body(node, constraints, true);
  return found == HXL3_placed::there;
}

}  // namespace

bool HXL3_g_node::place_by_constraints(bool propagate) {
  if (level_not_0()) return true;
  if (set_record_idle()) {
    ++statistics().held_by_set;
    return true;
  }
  if (place_radius()) {
    set_orientation_parity();
    if (propagate) go_with_neighbours(*this);
    if (!place_by_open_constraints(*this)) return false;
  }
  return check_dimensions();
}

// The constraints that were not used to place the geometry must be met too.
bool HXL3_g_node::check_dimensions() const {
  bool are_met = true;
  for (const HXL3_h_node& half : h_nodes) {
    HXL3_d_node& d = half.d_node();
    if (half.state() == HXL3_h_state::used) break;
    if (d.between_known) continue;
    if (d.is_met())
      d.remember_met();
    else
      are_met = false;
  }
  return are_met;
}
