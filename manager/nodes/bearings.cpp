/*
 * Remembers up to two directions of a node and its rigid set, and later finds the rotation that
 * takes them to their present values.
 */
#include "model/bearings.h"

#include "foundation/thresholds.h"
#include "nodes/set_g_node.h"
#include "values/rigid_motion.h"

namespace {

HXL3_vec_3d way_to(const HXL3_g_node& member, const HXL3_g_node& from) {
  const HXL3_geometry& g = *member.geometry;
  // Geometry without a direction counts by the way to it from the node. For the node itself this
  // is zero, so a point adds no bearing of its own.
  return g.has_direction() ? HXL3_vec_3d(g.direction()) : g.position() - from.geometry->position();
}

}  // namespace

HXL3_bearings::HXL3_bearings(HXL3_g_node& node) {
  const auto add = [&](HXL3_g_node& member) {
    const HXL3_vec_3d way = way_to(member, node);
    // Two directions that aren't parallel already determine a rotation.
    if (bearings_.size() == 2 || member.is_auxiliary() || is_zero(way)) return;
    const HXL3_dir_3d along = unit(way);
    if (bearings_.empty() || length(cross(bearings_.front().direction, along)) > HXL3_nearly_parallel)
      bearings_.push_back({member.reference(), along});
  };
  add(node);
  if (const HXL3_set_g_node* set = node.rigid_set())
    for (HXL3_g_node* member : set->own_members()) add(*member);
}

HXL3_rotation HXL3_bearings::turn_since(const HXL3_g_node& node) const {
  std::vector<HXL3_direction_pair> turns;
  // Members whose reference has become null are left out.
  for (const auto& [member, direction] : bearings_)
    if (*member) turns.push_back({direction, unit(way_to(**member, node))});
  return HXL3_find_rotation(turns);
}
