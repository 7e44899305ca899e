#pragma once

#include <optional>
#include <span>
#include <vector>

#include "values/motion_space.h"

class HXL3_random;

// The motions of the last body in a chain of joints, all seen from one centre. None where they are no group:
// then they change with each step.
std::optional<HXL3_motion_space> HXL3_add_up_joints(std::span<const HXL3_motion_space> joints);

// A random small motion of each joint in a closed loop, so that the loop stays closed. None where they are no
// group: then the loop may lock after an instant.
std::optional<std::vector<HXL3_small_motion>> HXL3_move_closed(std::span<const HXL3_motion_space> joints,
                                                               HXL3_random& random);
