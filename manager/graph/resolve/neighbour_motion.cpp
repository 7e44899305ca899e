/*
 * Gathers how the neighbours of a node moved in this step and carries a geometry along with them.
 * The constructor selects the neighbours that tell most and stores up to three motions; carry
 * combines the first two and applies the result unless it is the identity.
 */
#include "graph/resolve/neighbour_motion.h"

#include "foundation/stack.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"

namespace {

HXL3_transform_3d motion_of(HXL3_g_node& neighbour) {
  const HXL3_set_g_node* set = neighbour.rigid_set();
  return set ? set->member_transform(neighbour) : neighbour.geometry->step_motion();
}

}  // namespace

HXL3_neighbour_motion::HXL3_neighbour_motion(HXL3_g_node& node) {
  // Neighbours that say where the geometry is tell more than those that only turn it.
  const auto tells_place = [](const HXL3_h_node& half) {
    const HXL3_d_node& d = half.d_node();
    return d.type_class() == HXL3_DISTANCE_LIKE && !d.is_dimension(HXL3_RADIUS);
  };
  bool is_place_told = false;
  for (const HXL3_h_node& half : HXL3_open_h_nodes(node)) is_place_told |= tells_place(half);
  HXL3_ptr_array<HXL3_g_node> neighbours;
  for (const HXL3_h_node& half : HXL3_open_h_nodes(node)) {
    // Once one constraint tells the place, those that don't are ignored; if none does, all but the
    // radius ones count.
    if (is_place_told ? !tells_place(half) : half.d_node().is_dimension(HXL3_RADIUS)) continue;
    HXL3_g_node& neighbour = *half.partner()->owner();
    neighbours.append(&neighbour);
    has_parameters_ |= neighbour.n_parameters() > 0;
  }
  // One or two neighbours that stay don't hold back what follows the others.
  const bool are_few = neighbours.count() <= most_told;
  for (HXL3_g_node* neighbour : neighbours) {  // that of the oldest constraint first
    const HXL3_transform_3d motion = motion_of(*neighbour);
    if (!are_few || !motion.is_identity()) motions_.add(motion);
    if (motions_.size() == most_told) break;
  }
}

void HXL3_neighbour_motion::carry(HXL3_geometry& geometry, int parts) const {
  if (motions_.is_empty()) return;
  HXL3_transform_3d motion = HXL3_part_of_motion(motions_[0], parts);
  if (motions_.size() > 1) {
    const HXL3_transform_3d other = HXL3_part_of_motion(motions_[1], parts);
    // A turn and a pure shift, if they are the only two motions, are applied one after the other.
    // Two of a kind, or the first two of three, are averaged instead.
    const bool turn_and_shift = motion.rotation_is_identity() != other.rotation_is_identity();
    motion =
        motions_.size() == 2 && turn_and_shift ? motion * other : HXL3_transform_3d::midway(motion, other);
  }
  if (!motion.is_identity()) geometry.apply_current(motion);
}
