#pragma once

#include "values/moving_shape.h"

// The point of a value that is farthest from a centre, or from the axis along the free directions. The value
// lies inside a sphere or cylinder when this point does.
struct HXL3_farthest_point {
  HXL3_vec_3d point;
  HXL3_vec_3d offset;  // from the centre or axis
  HXL3_moving_shape::parameters at{};
};
HXL3_farthest_point HXL3_find_farthest_point(const HXL3_moving_shape& value, const HXL3_vec_3d& centre,
                                             const HXL3_free_directions& free);
