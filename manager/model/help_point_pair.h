#pragma once

#include "values/help_point.h"

// Finds a pair of places, one on each geometry, where their distance is stationary, near the hints, or else
// at the end of a curve or surface; false when there is none. Where there is no hint, and the geometry isn't
// taken by its centre, the place isn't on the far side of a round geometry. From next to the nearest places
// it leads there, not to a saddle beside them. The hints may be the results.
bool HXL3_help_point_pair(const HXL3_geometry& g1, const HXL3_help_point* hint1, const HXL3_geometry& g2,
                          const HXL3_help_point* hint2, HXL3_help_point& place1, HXL3_help_point& place2,
                          bool by_centre1 = false, bool by_centre2 = false);
