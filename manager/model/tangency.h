#pragma once

#include <optional>

#include "values/contact.h"
#include "values/help_point.h"

class HXL3_dimension_data;
class HXL3_geometry;

// The contact of a tangency that requires the smallest motion. It defines the equation of the tangency, see
// HXL3_moving_contact. None for two curves, for geometry that has to rotate first, and for contacts with
// fixed parameters.
std::optional<HXL3_contact> HXL3_contact_of(const HXL3_dimension_data& tangency, const HXL3_geometry& g1,
                                            const HXL3_geometry& g2);

// Whether the directions at the contact are those of a tangency: surfaces have a common normal, curves a
// common tangent. The tolerance is the square root of the angular resolution: geometry that intersects at a
// smaller angle deviates by less than the linear resolution, and far from the origin directions aren't more
// accurate.
bool HXL3_tangency_direction_test(const HXL3_geometry& g1, const HXL3_geometry& g2,
                                  const HXL3_help_point& place1, const HXL3_help_point& place2);
