#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "linked/mobility.h"

// The length of motions that show what can move, in sizes of the model: geometry is clearly elsewhere after
// them, and rotations stay below 6 degrees.
inline constexpr double HXL3_trial_motion = 0.1;

// Finds how each node can move from one rigid motion of all linked nodes together, which leaves fixed
// geometry in place: bodies on a floor slide along it as one. Known geometry is fixed, and also the bodies
// for which the function returns true. Returns nothing if only equations can tell how some node moves.
using HXL3_fixed_bodies = std::function<bool(const HXL3_g_node&)>;
std::optional<std::vector<HXL3_mobility::movable>> HXL3_find_common_motion(const HXL3_linked_nodes& linked,
                                                                           const HXL3_fixed_bodies& is_fixed);
