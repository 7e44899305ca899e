/*
 * Moves a geometry along with its neighbours. The constructor picks the neighbours that count and
 * records their motions; carry reduces each motion to the wanted parts, combines them into one and
 * applies it unless it is the identity.
 */
#include "resolve/neighbour_motion.h"

#include <algorithm>

#include "decompose/set_g_node.h"
#include "nodes/d_node.h"

namespace {

HXL3_transform_3d motion_of(HXL3_g_node& neighbour, const HXL3_g_node& node) {
  const HXL3_set_g_node* set = neighbour.rigid_set();
  return set ? set->member_transform(neighbour) : neighbour.geometry->current_change(*node.geometry);
}

HXL3_transform_3d combine(std::vector<HXL3_transform_3d> motions) {
  // One or two neighbours that stay don't hold back what follows the others.
  const bool are_few = motions.size() <= 3;
  if (are_few) std::erase_if(motions, [](const HXL3_transform_3d& motion) { return motion.is_identity(); });
  // At most the first two remaining motions are used. If just one of them turns, they are
  // multiplied, so that both take full effect; otherwise the result lies midway. With four or more
  // neighbours identities stay in the list, so two that stand still at its head keep the geometry
  // where it is.
  if (motions.size() < 2) return motions.empty() ? HXL3_transform_3d{} : motions.front();
  const HXL3_transform_3d &a = motions[0], &b = motions[1];
  const bool turn_and_shift = a.rotation_is_identity() != b.rotation_is_identity();
  return are_few && motions.size() == 2 && turn_and_shift ? a * b : HXL3_transform_3d::midway(a, b);
}

}  // namespace

HXL3_neighbour_motion::HXL3_neighbour_motion(HXL3_g_node& node) {
  // Neighbours that say where the geometry is tell more than those that only turn it.
  const auto tells_place = [](const HXL3_h_node& half) {
    const HXL3_d_node& d = half.d_node();
    return d.type_class() == HXL3_DISTANCE_LIKE && !d.is_dimension(HXL3_RADIUS);
  };
  bool is_place_told = false;
  // This needs a pass of its own, since a neighbour that tells the place may come after others
  // that don't. If none does, all but the radius constraints count.
  for (const HXL3_h_node& half : HXL3_open_h_nodes(node)) is_place_told |= tells_place(half);
  motions_.reserve(node.h_count);
  for (const HXL3_h_node& half : HXL3_open_h_nodes(node)) {
    if (is_place_told ? !tells_place(half) : half.d_node().is_dimension(HXL3_RADIUS)) continue;
    HXL3_g_node& neighbour = *half.partner()->owner();
    motions_.push_back(motion_of(neighbour, node));
    has_parameters_ |= neighbour.n_parameters() > 0;
  }
  std::ranges::reverse(motions_);  // the oldest constraint first
}

void HXL3_neighbour_motion::carry(HXL3_geometry& geometry, int parts) const {
  std::vector<HXL3_transform_3d> motions;
  motions.reserve(motions_.size());
  for (const HXL3_transform_3d& motion : motions_) motions.push_back(HXL3_part_of_motion(motion, parts));
  const HXL3_transform_3d motion = combine(std::move(motions));
  if (!motion.is_identity()) geometry.apply_current(motion);
}
