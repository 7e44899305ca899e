#pragma once

#include "foundation/vec_3d.h"

class HXL3_geometry;

// Distances and angles between two geometries at their present positions. The functions return false if the
// value isn't defined, such as the distance of two planes that aren't parallel.

// The distance between the closest points of the geometries or of their centres.
bool HXL3_closest_distance(const HXL3_geometry& g1, const HXL3_geometry& g2, double& distance,
                           bool centre1 = false, bool centre2 = false);
// The same, but between points of two curves with parallel tangents, as they have at a contact. Returns false
// if there are none.
bool HXL3_touching_distance(const HXL3_geometry& g1, const HXL3_geometry& g2, double& distance);
// The distance between centres or axes. For a circle parallel to a plane, its centre counts. Returns false
// for curves and surfaces without a centre or axis.
bool HXL3_distance_between(const HXL3_geometry& g1, const HXL3_geometry& g2, double& distance);
// The offset from the first centre or axis to the second, between their closest points. Zero if one geometry
// has neither.
HXL3_vec_3d HXL3_offset_between(const HXL3_geometry& g1, const HXL3_geometry& g2);
// The angle between the directions, in [0, π]. With an axis: the angle from the first to the second direction
// about the axis, in [0, 2π].
bool HXL3_angle_between(const HXL3_geometry& g1, const HXL3_geometry& g2, double& angle,
                        const HXL3_geometry* axis = nullptr);
