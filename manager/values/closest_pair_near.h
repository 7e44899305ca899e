#pragma once

#include "values/closest_pair.h"

// The closest points of two values near the given ones: a local minimum of the distance, or a pair that has a
// common normal already. Where a line or plane intersects the other value, this is the pair with a common
// normal. On a cylinder or sphere, the point lies on the side of the given one.
HXL3_closest_pair HXL3_find_closest_pair_near(const HXL3_geo_3d& first, const HXL3_help_point& near_first,
                                              const HXL3_geo_3d& second, const HXL3_help_point& near_second);
