#pragma once

#include "values/moving_place.h"

// Where a value is farthest from a point, or from an axis when there is a free direction: a drum or ball
// holds all of it when it reaches there.
struct HXL3_farthest_place {
  HXL3_vec_3d point;
  HXL3_vec_3d out;  // from the core to there
  HXL3_moving_place::parameters at{};
};
HXL3_farthest_place HXL3_find_farthest_place(const HXL3_moving_place& value, const HXL3_vec_3d& core,
                                             const HXL3_free_directions& free);
