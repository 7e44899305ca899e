#pragma once

#include "values/closest_pair.h"

class HXL3_dimension_data;
class HXL3_geometry;

// Distances are measured between the closest points of their geometries, unless the application specifies a
// help point.

// Whether a distance to a curve, a surface or the circumference of a circle is measured between the closest
// points, not at specified help points.
bool HXL3_is_between_closest_points(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                    const HXL3_geometry& g2);
HXL3_required_sides HXL3_requested_sides(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                         const HXL3_geometry& g2);
// If the surface orientation is specified too: the sides that are closer to the requested distance.
HXL3_required_sides HXL3_find_sides_to_face(const HXL3_dimension_data& distance, const HXL3_geometry& g1,
                                            const HXL3_geometry& g2);
// Whether the application specifies a help point where the distance is stationary, but not the minimum.
bool HXL3_has_given_extremum(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                             const HXL3_geometry& g2);
