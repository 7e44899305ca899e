/*
 * Lowers the solve state of a geometry and passes the change on to its radius nodes. The general
 * route does so only when an open constraint given by this geometry depends on it, while
 * discarding a change or marking the geometry unsolved reaches them regardless.
 */
#include "nodes/d_node.h"
#include "nodes/g_node.h"
#include "nodes/r_node.h"

// The state of a geometry node, which its radius nodes share as far as it concerns them.

void HXL3_g_node::lower_radius_statuses(HXL3_solve_state state) {
  // Entries flagged between_known keep their state.
  for (HXL3_hr_node& entry : radius_entries)
    if (!entry.r_node.between_known) entry.r_node.lower_status(state);
}

bool HXL3_g_node::lower_solve_state(HXL3_solve_state state) {
  for (const HXL3_h_node& half : HXL3_open_h_nodes(*this))
    if (half.given_g_node() == this && half.d_node().depends_on(*this)) lower_radius_statuses(state);
  return HXL3_basic_g_node::lower_solve_state(state);
}

void HXL3_g_node::discard_change() {
  geometry->clear_change();
  if (move_record) add_move_record();
  lower_radius_statuses(HXL3_solve_state::not_changed);
  HXL3_basic_g_node::lower_solve_state(HXL3_solve_state::not_changed);
}

void HXL3_g_node::mark_unsolved() {
  HXL3_basic_g_node::lower_solve_state(HXL3_solve_state::unsolved);
  lower_radius_statuses(HXL3_solve_state::unsolved);
}
