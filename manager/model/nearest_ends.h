#pragma once

#include "values/closest_pair.h"

class HXL3_dimension_data;
class HXL3_geometry;

// A distance ends where its two geometries are nearest, unless the application gives a place.

// Whether a distance to a curve, a surface or the rim of a circle is that of the nearest places. It isn't at
// a place that the application gives.
bool HXL3_ends_where_nearest(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                             const HXL3_geometry& g2);
HXL3_required_sides HXL3_sides_asked_by(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                        const HXL3_geometry& g2);
// Where it is also asked how surfaces face each other: the sides to which it is nearer.
HXL3_required_sides HXL3_find_sides_to_face(const HXL3_dimension_data& distance, const HXL3_geometry& g1,
                                            const HXL3_geometry& g2);
// Whether the application gives a place where the distance is stationary, but not the least.
bool HXL3_is_given_elsewhere(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                             const HXL3_geometry& g2);
