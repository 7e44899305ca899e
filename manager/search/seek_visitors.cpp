/*
 * Steers a search for one known node that holds a rigid set. Once `found` is set, `visit` refuses
 * all further nodes, so the first hit is kept.
 */
#include "search/seek_visitors.h"

#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"

bool HXL3_seek_data::cross_edge(HXL3_h_node& half) { return half.state() != HXL3_h_state::used; }

bool HXL3_seek_fixed_data::visit(HXL3_g_node& node) {
  if (found) return false;
  if (node.as_set_g_node()) return true;
  // Known members of the set itself don't hold it from outside, so they are no hit.
  if (node.level_not_0() && node.rigid_set() != set_) {
    found = &node;
    return false;
  }
  if (!direction_) return true;
  switch (node.type) {
    case HXL3_g_node_type::line:
    case HXL3_g_node_type::cylinder: return !node.is_parallel(*direction_);
    case HXL3_g_node_type::plane: return !node.is_perpendicular(*direction_);
    default: return true;
  }
}

bool HXL3_seek_fixed_data::cross_edge(HXL3_h_node& half) {
  return HXL3_seek_data::cross_edge(half) && !(without_angles_ && half.d_node().is_purely_angular());
}
