#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "linked/mobility.h"

class HXL3_geometry;

// Of motions that are seen from a place, with turns as in this size: those that leave a geometry where it is.
// It may be shifted and turned along itself.
HXL3_motion_space HXL3_motions_that_leave(const HXL3_geometry& g, const HXL3_motion_space& motions,
                                          const HXL3_vec_3d& centre, double size, double tolerance);

// Whatever hangs on a plane can still slide along it, all as one. Mostly that says already how each of some
// linked nodes can move, and its equations needn't be asked. Nothing where they must be. Known geometry
// stands, and so do these bodies.
using HXL3_standing_bodies = std::function<bool(const HXL3_g_node&)>;
std::optional<std::vector<HXL3_mobility::movable>> HXL3_find_common_motion(
    const HXL3_linked_nodes& linked, const HXL3_standing_bodies& do_stand);
