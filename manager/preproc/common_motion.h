#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "linked/mobility.h"

// Rigid motions of all linked nodes together that leave in place what their constraints join them to: bodies
// on a floor slide along it as one. Mostly that tells how each node can move, without equations. None where
// they are needed. Known geometry is fixed, and so are these bodies.
using HXL3_fixed_bodies = std::function<bool(const HXL3_g_node&)>;
std::optional<std::vector<HXL3_mobility::movable>> HXL3_find_common_motion(const HXL3_linked_nodes& linked,
                                                                           const HXL3_fixed_bodies& is_fixed);
