#pragma once

#include <optional>
#include <span>
#include <vector>

#include "values/motion_space.h"

class HXL3_g_node;
class HXL3_random;
struct HXL3_linked_nodes;

// The motions of the last body in a chain of joints, all seen from one centre. None where they are no group:
// then they change with each step.
std::optional<HXL3_motion_space> HXL3_add_up_joints(std::span<const HXL3_motion_space> joints);

// A random small motion of each joint in a closed loop, so that the loop stays closed. None where the loop
// may lock after an instant: where the motions are no group, or nearly dependent, as in a stretched arm.
std::optional<std::vector<HXL3_small_motion>> HXL3_move_closed(std::span<const HXL3_motion_space> joints,
                                                               HXL3_random& random);

// The motions of a body at the end of a chain of joints from known geometry, which it keeps wherever it goes
// by them. They are seen from a centre, with rotations as lengths on a lever of this size. None where they
// change on the way, where a loop takes part, or where only equations can tell.
std::optional<HXL3_motion_space> HXL3_find_lasting_motions(const HXL3_g_node& body,
                                                           const HXL3_linked_nodes& linked,
                                                           const HXL3_vec_3d& centre, double size);
