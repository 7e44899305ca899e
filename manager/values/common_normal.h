#pragma once

#include "values/geo_3d.h"

// The common normal of the cores of two values: the line on which their distance is stationary. The core is
// the axis of a cylinder, the centre of a sphere or of a coplanar circle, or else the value itself. The
// normal intersects a boundary in two points, at the radius from the core.
struct HXL3_common_normal {
  HXL3_vec_3d from;
  HXL3_vec_3d to;
  HXL3_dir_3d direction;  // from the first value to the second where they are disjoint
  bool is_unique = true;

  // The pair of boundary points with the smallest distance. False when another pair is equally close.
  bool nearest_pair(double radius, double other_radius, HXL3_vec_3d& on_this, HXL3_vec_3d& on_other) const;
};

// The value that stands for a known point of a curve when the other value is paired with it. That is the
// point itself, or its tangent line where the point lies on the axis or centre of the other value: there,
// only the tangent determines the normal.
HXL3_geo_3d HXL3_partner_on_curve(const HXL3_ray_3d& tangent, const HXL3_geo_3d& other);

// Of two points, the one closer to the hint. The first when both are equally close.
inline HXL3_vec_3d HXL3_nearer_of(const HXL3_vec_3d& hint, const HXL3_vec_3d& first,
                                  const HXL3_vec_3d& second) {
  const HXL3_vec_3d offset = second - first;
  return HXL3_is_behind(dot(0.5 * (first + second) - hint, unit(offset))) ? second : first;
}

// The direction or its opposite, whichever has a positive product with `span`.
inline HXL3_dir_3d HXL3_oriented_along(const HXL3_dir_3d& direction, const HXL3_vec_3d& span) {
  return oriented(HXL3_is_behind(dot(direction, span)), direction);
}
