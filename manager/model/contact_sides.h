#pragma once

#include <cmath>

#include "foundation/tolerance.h"
#include "values/nearest_places.h"

class HXL3_dimension_data;
class HXL3_geometry;

// On which sides of each other the two of a tangency touch with the least motion: there the gap between them
// closes. None when they don't touch so: curves that run along each other, what has no outside, what would
// meet at an end or an edge, and those that nearly touch already where they also cut each other.
HXL3_asked_sides HXL3_find_contact_sides(const HXL3_dimension_data& tangency, const HXL3_geometry& g1,
                                         const HXL3_geometry& g2);

// Whether the directions at the places of contact are those of geometries that touch: surfaces share the
// normal, curves the tangent. What crosses at less than the root of the angular resolution still touches
// within the linear one, and far from the origin directions aren't known any better.
bool HXL3_tangency_direction_test(const HXL3_geometry& g1, const HXL3_geometry& g2,
                                  const HXL3_help_point& place1, const HXL3_help_point& place2,
                                  double tolerance = std::sqrt(HXL3_angular_resolution()));
