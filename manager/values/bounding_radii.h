#pragma once

#include "values/moving_shape.h"

// The radii of the largest sphere inside a value, and of the thinnest cylinder and the smallest sphere around
// it. Exact for values with a core, lower bounds for evaluated shapes. A value fits into another one only
// when none of its radii is larger.
struct HXL3_bounding_radii {
  double inner_sphere = 0.0;
  double cylinder = 0.0;
  double sphere = 0.0;
};
HXL3_bounding_radii HXL3_find_bounding_radii(const HXL3_moving_shape& value);
// An upper bound of the distance between the boundaries when a value lies inside a container. Negative when
// it doesn't fit.
double HXL3_max_containment_depth(const HXL3_bounding_radii& container, const HXL3_bounding_radii& value);
