#pragma once

#include <optional>
#include <span>

#include "foundation/vec_3d.h"

// The unit vectors with a given dot product with an axis of any length. They form a cone.
struct HXL3_direction_cone {
  HXL3_vec_3d axis;
  double projection;
};

// A common direction of several cones. The two cones whose axes are most perpendicular have two common
// directions, mirror images of each other. Returns the one closer to `now`, or the other with `is_other`.
// None when the axes are parallel, or the cones don't intersect.
std::optional<HXL3_dir_3d> HXL3_intersect_cones(std::span<const HXL3_direction_cone> cones,
                                                const HXL3_dir_3d& now, bool is_other = false);

// The direction of a cone closest to `now`. None when the dot product is larger than the axis is long.
std::optional<HXL3_dir_3d> HXL3_nearest_on_cone(const HXL3_direction_cone& cone, const HXL3_dir_3d& now);
