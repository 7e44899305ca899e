#pragma once

#include "foundation/vec_3d.h"
#include "model/geometry.h"

// How geometries stand to each other where they now are, within the resolutions of the current system.

// --- Incidence and identity ---

// Whether one of the two lies on the other. With by_centre, the axis of a circle or cylinder and the centre
// of a sphere stand for it.
bool HXL3_lies_on(const HXL3_geometry& g1, bool by_centre1, const HXL3_geometry& g2, bool by_centre2);
// Ellipses, tori and cones are known by evaluation, and still have an axis.
bool HXL3_has_evaluated_axis(const HXL3_geometry& g);
// Whether a dimension of this type puts such an axis onto that of the other geometry.
bool HXL3_joins_evaluated_axes(std::int32_t type, const HXL3_geometry& a, const HXL3_geometry& b);
// Their axes and centres lie on each other. For evaluated geometry that has an axis too.
bool HXL3_are_concentric(const HXL3_geometry& g1, const HXL3_geometry& g2);
// Spheres and circles of any radius share a place.
bool HXL3_same_place(const HXL3_geometry& g1, const HXL3_geometry& g2);
bool HXL3_symmetric_about(const HXL3_geometry& g1, const HXL3_geometry& g2, const HXL3_geometry& mirror);

// --- Contact ---

// Whether two surfaces, where they are nearest, face the same way, as a ball and the shell around it do, or
// each other. Not specified for what is known by evaluation.
HXL3_surface_orientation HXL3_tangency_side(const HXL3_geometry& g1, const HXL3_geometry& g2);
// Of lines and circles.
bool HXL3_curves_touch(const HXL3_geometry& g1, const HXL3_geometry& g2);

// --- Directions and positions ---

inline double HXL3_direction_cosine(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  return dot(g1.direction(), g2.direction());
}
inline double HXL3_direction_sine(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  return length(cross(g1.direction(), g2.direction()));
}
inline bool HXL3_directions_parallel(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  return parallel(g1.direction(), g2.direction());  // in either sense
}
inline bool HXL3_directions_perpendicular(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  return perpendicular(g1.direction(), g2.direction());
}
// More than a right angle apart.
inline bool HXL3_directions_opposed(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  return HXL3_direction_cosine(g1, g2) < -HXL3_angular_resolution();
}
// From one axis to the other halfway between their points. Where they cross, if they lean, may be far off.
inline HXL3_vec_3d HXL3_offset_between_axes(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  const HXL3_vec_3d way = g2.position() - g1.position();
  return way - 0.5 * (dot(way, g1.direction()) * g1.direction() + dot(way, g2.direction()) * g2.direction());
}
