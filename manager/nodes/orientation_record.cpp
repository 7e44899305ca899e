/*
 * Remembers up to two directions of a node and its rigid set, and later finds the rotation that
 * takes them to their present values. The constructor tries the node first, then the set's own
 * members, until two clearly different directions are held.
 */
#include "model/orientation_record.h"

#include "foundation/thresholds.h"
#include "nodes/set_g_node.h"
#include "values/rigid_motion.h"

namespace {

// The member's own direction. A point or a sphere has none: the offset from the given node counts.
HXL3_vec_3d direction_of(const HXL3_g_node& member, const HXL3_g_node& from) {
  const HXL3_geometry& g = *member.geometry;
  return g.has_direction() ? HXL3_vec_3d(g.direction()) : g.position() - from.geometry->position();
}

}  // namespace

HXL3_orientation_record::HXL3_orientation_record(HXL3_g_node& node) {
  const auto add = [&](HXL3_g_node& member) {
    const HXL3_vec_3d vector = direction_of(member, node);
    const bool is_unknown = !member.geometry->has_direction() && is_zero(vector);
    // A node without a direction has zero offset from itself, which gives no direction to record.
    if (features_.size() == 2 || member.is_auxiliary() || is_unknown) return;
    const HXL3_dir_3d direction = unit(vector);
    if (features_.empty() || length(cross(features_.front().direction, direction)) > HXL3_nearly_parallel)
      features_.push_back({member.reference(), direction});
  };
  add(node);
  if (const HXL3_set_g_node* set = node.rigid_set())
    for (HXL3_g_node* member : set->own_members()) add(*member);
}

HXL3_rotation HXL3_orientation_record::rotation_since(const HXL3_g_node& node) const {
  std::vector<HXL3_direction_pair> pairs;
  // Features whose reference is now empty are skipped, so there may be fewer than two pairs.
  for (const auto& [member, before] : features_)
    if (*member) pairs.push_back({before, unit(direction_of(**member, node))});
  return HXL3_find_rotation(pairs);
}
