#pragma once

#include "foundation/vec_3d.h"

class HXL3_geometry;

// Measures between two geometries where they now are. Each is false when the value isn't what was asked for:
// two planes that aren't parallel have no distance.

// Between the geometries or their centres, by the nearest points.
bool HXL3_closest_distance(const HXL3_geometry& g1, const HXL3_geometry& g2, double& distance,
                           bool centre1 = false, bool centre2 = false);
// The same, but between curves where they run the same way, as they do where they touch. False when they
// never do.
bool HXL3_touching_distance(const HXL3_geometry& g1, const HXL3_geometry& g2, double& distance);
// Between centres and axes. A circle that is parallel to a plane counts as its centre. Untouched for curves
// and surfaces that have none of them.
bool HXL3_distance_between(const HXL3_geometry& g1, const HXL3_geometry& g2, double& distance);
// From the first centre or axis to the second, where they are nearest. Zero where one has neither.
HXL3_vec_3d HXL3_offset_between(const HXL3_geometry& g1, const HXL3_geometry& g2);
// Between the directions, in [0, π]; or from the first to the second, turning about the axis, in [0, 2π].
bool HXL3_angle_between(const HXL3_geometry& g1, const HXL3_geometry& g2, double& angle,
                        const HXL3_geometry* axis = nullptr);
