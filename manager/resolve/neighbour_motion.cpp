#include "resolve/neighbour_motion.h"

#include <ranges>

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
  if (motions.size() < 2) return motions.empty() ? HXL3_transform_3d{} : motions.front();
  const HXL3_transform_3d &a = motions[0], &b = motions[1];
  const bool turn_and_shift = a.rotation_is_identity() != b.rotation_is_identity();
  return are_few && motions.size() == 2 && turn_and_shift ? a * b : HXL3_transform_3d::midway(a, b);
}

}  // namespace

HXL3_neighbour_motion::HXL3_neighbour_motion(HXL3_g_node& node) {
  // Neighbours that say where the geometry is tell more than those that only turn it.
  std::vector<HXL3_g_node*> at_place, others;
  for (HXL3_h_node& half : HXL3_open_h_nodes(node)) {
    const HXL3_d_node& d = half.d_node();
    if (d.is_dimension(HXL3_RADIUS)) continue;
    (d.type_class() == HXL3_DISTANCE_LIKE ? at_place : others).push_back(half.partner()->owner());
  }
  const std::vector<HXL3_g_node*>& neighbours = at_place.empty() ? others : at_place;
  for (HXL3_g_node* neighbour : neighbours | std::views::reverse) {  // the oldest constraint first
    motions_.push_back(motion_of(*neighbour, node));
    has_parameters_ |= neighbour->n_parameters() > 0;
  }
}

void HXL3_neighbour_motion::carry(HXL3_geometry& geometry, int parts) const {
  std::vector<HXL3_transform_3d> motions;
  for (const HXL3_transform_3d& motion : motions_) motions.push_back(HXL3_part_of_motion(motion, parts));
  const HXL3_transform_3d motion = combine(std::move(motions));
  if (!motion.is_identity()) geometry.apply_current(motion);
}
