#include "nodes/basic_g_node.h"

#include "nodes/node_lists.h"

HXL3_basic_g_node::HXL3_basic_g_node(HXL3_g_node_list* list) : HXL3_node(list) {
  if (list && list->owner()) number = ++HXL3_current_graph().node_count;
}

// --- Status ---

HXL3_g_node_status HXL3_basic_g_node::status_from_state() const {
  if (given_level() == HXL3_level::fixed) return HXL3_G_FIXED;
  const bool in_detail = HXL3_current_globals().op_status_option != 0;
  switch (solve_state) {
    case HXL3_solve_state::dropped:
    case HXL3_solve_state::over_defined:
    case HXL3_solve_state::unsolved:
    case HXL3_solve_state::unusable:
    case HXL3_solve_state::redundant: return HXL3_G_OVER_DEFINED;
    case HXL3_solve_state::between_fixed:
    case HXL3_solve_state::not_changed: return HXL3_G_NOT_CHANGED;
    case HXL3_solve_state::inconsistent_unknown:
      return in_detail ? HXL3_G_NOT_CONSISTENT_UNKNOWN : HXL3_G_NOT_CONSISTENT;
    case HXL3_solve_state::inconsistent_other:
      return in_detail ? HXL3_G_NOT_CONSISTENT_OTHER : HXL3_G_NOT_CONSISTENT;
    case HXL3_solve_state::inconsistent_dimensions:
      return in_detail ? HXL3_G_NOT_CONSISTENT_DIMENSIONS : HXL3_G_NOT_CONSISTENT;
    case HXL3_solve_state::solved:
    case HXL3_solve_state::well_defined: return HXL3_G_WELL_DEFINED;
    case HXL3_solve_state::under_defined: return HXL3_G_UNDER_DEFINED;
    case HXL3_solve_state::between_set_members:
    case HXL3_solve_state::never_evaluated: break;
  }
  return HXL3_G_UNKNOWN;
}

bool HXL3_basic_g_node::lower_solve_state(HXL3_solve_state state) {
  if (solve_state <= state) return false;
  solve_state = state;
  return true;
}

void HXL3_basic_g_node::promote_final_state() {
  if (is_solved_state()) solve_state = HXL3_solve_state::solved;
}

// --- An evaluation ---

void HXL3_basic_g_node::reset() {
  accept_status();
  solve_state = HXL3_solve_state::unsolved;
  rank = tag = -1;
  geometry_entry = nullptr;
}

void HXL3_basic_g_node::erase_auxiliary() {
  if (is_auxiliary()) destroy();
}

void HXL3_basic_g_node::hand_over_geometry() { solve_state = HXL3_solve_state::solved; }
