/*
 * Decides when a member of a rigid set can leave the graph, and later gives a solved member the
 * transform its set prescribes, then checks the constraints on it.
 */
#include "graph/resolve/set_members.h"

#include "foundation/resolution_statistics.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"

HXL3_resolution_code HXL3_member_resolution_code(HXL3_g_node& member) {
  const HXL3_set_g_node& set = *member.rigid_set();
  const bool holds_set = member.level_not_0() && !set.level_not_0() && !set.is_taken_out();
  if (holds_set) return HXL3_resolution_code::not_now;
  for (const HXL3_h_node& half : HXL3_open_h_nodes(member))
    if (!half.d_node().common_rigid_set()) return HXL3_resolution_code::not_now;
  return HXL3_resolution_code::whole;
}

bool HXL3_place_set_member(HXL3_set_g_node& set, HXL3_g_node& member) {
  ++HXL3_current_globals().statistics->held_by_set;
  if (member.solve_state == HXL3_solve_state::solved) {
    // The change is cleared before the new transform is set.
    member.geometry->clear_change();
    member.geometry->set_transform(set.member_transform(member));
  }
  for (const HXL3_h_node& half : member.h_nodes) {
    const HXL3_d_node& d = half.d_node();
    if (half.state() == HXL3_h_state::used) break;
    // Constraints between known geometry or with a linked variable are not checked; one other that
    // isn't met makes the placing fail.
    if (!d.between_known && !d.variable_link && !d.is_met()) return false;
  }
  return true;
}
