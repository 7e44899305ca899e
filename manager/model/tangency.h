#pragma once

#include <optional>

#include "values/contact.h"
#include "values/help_point.h"

class HXL3_dimension_data;
class HXL3_geometry;

// Where the two of a tangency touch with the least motion: that is its equation, see HXL3_moving_contact.
// None for curves that run along each other, for those that have to turn first, and where it has been said.
std::optional<HXL3_contact> HXL3_contact_of(const HXL3_dimension_data& tangency, const HXL3_geometry& g1,
                                            const HXL3_geometry& g2);

// Whether the directions at the places of contact are those of geometries that touch: surfaces share the
// normal, curves the tangent. What crosses at less than the root of the angular resolution still touches
// within the linear one, and far from the origin directions aren't known any better.
bool HXL3_tangency_direction_test(const HXL3_geometry& g1, const HXL3_geometry& g2,
                                  const HXL3_help_point& place1, const HXL3_help_point& place2);
