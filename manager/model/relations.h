#pragma once

#include "foundation/vec_3d.h"
#include "model/geometry.h"

// Geometric relations at the present positions, within the resolutions of the current system.

// --- Incidence and identity ---

// Whether one geometry lies on the other. With by_centre, a circle or cylinder is replaced by its axis and a
// sphere by its centre.
bool HXL3_lies_on(const HXL3_geometry& g1, bool by_centre1, const HXL3_geometry& g2, bool by_centre2);
// Whether the geometry is an ellipse, torus or cone: evaluated kinds with an axis.
bool HXL3_has_evaluated_axis(const HXL3_geometry& g);
// Whether a dimension of this type makes such an axis coincident with that of the other geometry.
bool HXL3_joins_evaluated_axes(std::int32_t type, const HXL3_geometry& a, const HXL3_geometry& b);
// Whether the axes or centres coincide. Also for ellipses, tori and cones.
bool HXL3_are_concentric(const HXL3_geometry& g1, const HXL3_geometry& g2);
// Whether the geometries coincide. Spheres and circles may have different radii.
bool HXL3_same_place(const HXL3_geometry& g1, const HXL3_geometry& g2);
bool HXL3_symmetric_about(const HXL3_geometry& g1, const HXL3_geometry& g2, const HXL3_geometry& mirror);

// --- Contact ---

// Whether the normals of two surfaces point the same way at their closest points, as with a ball inside a
// shell, or opposite ways. Not specified for evaluated geometry.
HXL3_surface_orientation HXL3_tangency_side(const HXL3_geometry& g1, const HXL3_geometry& g2);
// For lines and circles.
bool HXL3_curves_touch(const HXL3_geometry& g1, const HXL3_geometry& g2);

// --- Directions and positions ---

inline double HXL3_direction_cosine(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  return dot(g1.direction(), g2.direction());
}
inline double HXL3_direction_sine(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  return length(cross(g1.direction(), g2.direction()));
}
inline bool HXL3_directions_parallel(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  return parallel(g1.direction(), g2.direction());  // or antiparallel
}
inline bool HXL3_directions_perpendicular(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  return perpendicular(g1.direction(), g2.direction());
}
// Whether the angle between the directions is greater than π/2.
inline bool HXL3_directions_opposed(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  return HXL3_direction_cosine(g1, g2) < -HXL3_angular_resolution();
}
// The offset between two nearly parallel axes, halfway between their reference points. Their closest points
// may be far away.
inline HXL3_vec_3d HXL3_offset_between_axes(const HXL3_geometry& g1, const HXL3_geometry& g2) {
  const HXL3_vec_3d offset = g2.position() - g1.position();
  return offset -
         0.5 * (dot(offset, g1.direction()) * g1.direction() + dot(offset, g2.direction()) * g2.direction());
}
