#pragma once

#include "values/nearest_places.h"

// The nearest places of two values around the given ones. Where the distance is stationary already, they
// stay, though others may be nearer, and a line or plane that cuts the other value has a common normal with
// it. On a cylinder or sphere the place is on the side of the given one.
HXL3_nearest_places HXL3_find_places_around(const HXL3_geo_3d& first, const HXL3_help_point& near_first,
                                            const HXL3_geo_3d& second, const HXL3_help_point& near_second);
