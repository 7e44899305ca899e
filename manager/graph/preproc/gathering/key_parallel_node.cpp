/*
 * Lets one of several parallel geometries carry the perpendicular constraints of others, and gives
 * constraints their ends back afterwards. The search follows open parallel and identity
 * constraints from a node that has a direction; the move hands over whole constraint ends, so the
 * constraints themselves stay the same.
 */
#include "foundation/timer.h"
#include "graph/preproc/classes/relation_tidying.h"
#include "graph/preproc/preproc.h"
#include "nodes/dimensions/d_node.h"
#include "search/reached_nodes.h"

HXL3_g_node* HXL3_find_key_parallel_node(HXL3_g_node& node) {
  if (!node.geometry->has_direction()) return nullptr;
  const auto is_parallel = [](const HXL3_h_node& half) {
    const HXL3_d_node& d = half.d_node();
    return half.partner()->is_open() && (d.is_dimension(HXL3_PARALLEL) || d.makes_identical());
  };
  HXL3_g_node* fixed = nullptr;
  for (HXL3_g_node& member : HXL3_reached_nodes(node, is_parallel, HXL3_h_state::open)) {
    for (const HXL3_h_node& half : HXL3_open_h_nodes(member))
      if (half.d_node().is_dimension(HXL3_PERPENDICULAR)) return &member;
    // Only a fallback: a member with an open perpendicular constraint is returned at once, even if
    // a fixed one was met before it.
    if (!fixed && member.level() == HXL3_level::fixed) fixed = &member;
  }
  return fixed;
}

void HXL3_move_perpendicular_constraints(HXL3_g_node& from, HXL3_g_node& to) {
  for (HXL3_h_node& half : HXL3_removable(from.h_nodes)) {
    const HXL3_d_node& d = half.d_node();
    if (d.is_dimension(HXL3_PERPENDICULAR) || (d.is_dimension(HXL3_ANGLE) && d.common_rigid_set()))
      half.move_to_g_node(to);
  }
}

void HXL3_preproc::restore_reassigned() {
  const HXL3_timer timer("HXL3_preproc::restore_reassigned");
  for (const auto* list : {&node_lists.d_nodes, &node_lists.extra_d_nodes})
    for (HXL3_d_node& d : *list)
      if (!d.is_set_aside()) d.restore_ends();
}
