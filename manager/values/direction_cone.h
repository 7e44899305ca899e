#pragma once

#include <optional>
#include <span>

#include "foundation/vec_3d.h"

// All directions with a given dot product with the axis, which may have any length: they form a cone.
struct HXL3_direction_cone {
  HXL3_vec_3d axis;
  double projection;
};

// A direction that several cones share. Two cones, here those whose axes cross most, share two directions,
// mirror images of each other. The one nearer to `now` is taken, or the other one. None where the axes are
// parallel, or the cones don't meet.
std::optional<HXL3_dir_3d> HXL3_intersect_cones(std::span<const HXL3_direction_cone> cones,
                                                const HXL3_dir_3d& now, bool is_other = false);

// None where no direction has such a dot product.
std::optional<HXL3_dir_3d> HXL3_nearest_on_cone(const HXL3_direction_cone& cone, const HXL3_dir_3d& now);
