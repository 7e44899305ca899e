#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "linked/mobility.h"

// Whatever hangs on a plane can still slide along it, all as one. Mostly that says already how each of some
// linked nodes can move, and its equations needn't be asked. Nothing where they must be. Known geometry
// stands, and so do these bodies.
using HXL3_standing_bodies = std::function<bool(const HXL3_g_node&)>;
std::optional<std::vector<HXL3_mobility::movable>> HXL3_find_common_motion(
    const HXL3_linked_nodes& linked, const HXL3_standing_bodies& do_stand);
