/*
 * Adapts a status to the detail that the application has chosen: a code finer than the option
 * allows is replaced by a coarser one, and others pass unchanged.
 */
#include "nodes/solve_state.h"

#include "foundation/globals.h"

HXL3_g_node_status HXL3_reported_status(HXL3_g_node_status found) {
  const bool in_detail = HXL3_current_globals().op_status_option >= HXL3_OP_STATUS_250;
  return found == HXL3_G_NOT_CONSISTENT_DIMENSIONS && !in_detail ? HXL3_G_NOT_CONSISTENT : found;
}

HXL3_d_node_status HXL3_reported_status(HXL3_d_node_status found) {
  const int detail = HXL3_current_globals().op_status_option;
  switch (found) {
    case HXL3_D_NOT_CONSISTENT_DIMENSIONS:
      return detail >= HXL3_OP_STATUS_250 ? found : HXL3_D_NOT_CONSISTENT;
    case HXL3_D_BETWEEN_SET_MEMBERS:
    case HXL3_D_BETWEEN_FIXED:
    // Below HXL3_OP_STATUS_260 these three cases can't be told apart.
    case HXL3_D_NOT_SOLVED: return detail >= HXL3_OP_STATUS_260 ? found : HXL3_D_NOT_CHANGED;
    default: return found;
  }
}
