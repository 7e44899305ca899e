#pragma once

#include "values/geo_3d.h"

// The line on which the distance between two values is stationary, and where it leaves their cores: the axis
// of a cylinder, the centre of a sphere or of a circle in the plane of both, else the value itself. A surface
// offers the two points at its radius from the core.
struct HXL3_common_normal {
  HXL3_vec_3d from;
  HXL3_vec_3d to;
  HXL3_dir_3d direction;  // from the first value to the second where they are apart
  bool is_unique = true;

  // Chooses the pair with the shortest gap; false when another is as short.
  bool nearest_pair(double radius, double other_radius, HXL3_vec_3d& on_this, HXL3_vec_3d& on_other) const;
};

// A place on a curve has been found, given by its tangent: what the other value pairs with there. That is the
// place; but where the curve runs through the axis or centre of the value, only the tangent tells the normal.
HXL3_geo_3d HXL3_partner_on_curve(const HXL3_ray_3d& tangent, const HXL3_geo_3d& other);

// The first also when both are equally near.
inline HXL3_vec_3d HXL3_nearer_of(const HXL3_vec_3d& hint, const HXL3_vec_3d& first,
                                  const HXL3_vec_3d& second) {
  const HXL3_vec_3d across = second - first;
  return HXL3_is_behind(dot(0.5 * (first + second) - hint, unit(across))) ? second : first;
}

// The direction, or its opposite where that points along `span`.
inline HXL3_dir_3d HXL3_facing(const HXL3_dir_3d& direction, const HXL3_vec_3d& span) {
  return oriented(HXL3_is_behind(dot(direction, span)), direction);
}
