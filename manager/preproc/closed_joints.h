#pragma once

#include <optional>
#include <span>
#include <vector>

#include "values/motion_space.h"

class HXL3_random;

// All that joints can do one after the other, seen from one place. None where that leads on to other motions.
std::optional<HXL3_motion_space> HXL3_add_up_joints(std::span<const HXL3_motion_space> joints);

// Joints lead round from a body to itself, all seen from one place, with turns as in this size. Answers a
// small motion of each, chosen by chance, that they can make together: what moves then can go on. None where
// more than that would be needed to tell whether they can.
std::optional<std::vector<HXL3_small_motion>> HXL3_move_closed(std::span<const HXL3_motion_space> joints,
                                                               HXL3_random& random);
