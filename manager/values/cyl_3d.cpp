/*
 * Reduces the cylinder's closest point, mirror image and incidence tests to its axis, with the
 * radius compared as a length.
 */
#include "values/cyl_3d.h"

#include "values/cir_3d.h"
#include "values/pla_3d.h"
#include "values/sph_3d.h"

HXL3_vec_3d HXL3_cyl_3d::project(const HXL3_vec_3d& point) const {
  const HXL3_vec_3d foot = axis.project(point);
  const HXL3_vec_3d spoke = point - foot;
  const double spoke_length = length(spoke);
  // A point on the axis is equally far from the surface all round, and its spoke can't be scaled,
  // so any perpendicular serves.
  if (HXL3_is_zero_length(spoke_length)) return foot + radius * any_perpendicular(axis.direction);
  return foot + radius / spoke_length * spoke;
}

// --- Mirror images and incidence ---

bool HXL3_cyl_3d::is_mirror_image(const HXL3_geometry& image, const HXL3_pla_3d& mirror) const {
  return axis.is_mirror_image(image, mirror);
}

bool HXL3_cyl_3d::equals(const HXL3_cyl_3d& other) const {
  return HXL3_equal_lengths(radius, other.radius) && axis.coincides(other.axis);
}

bool HXL3_cyl_3d::contains_point(const HXL3_vec_3d& point) const {
  return HXL3_equal_lengths(axis.distance_to_point(point), radius);
}
