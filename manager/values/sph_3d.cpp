/*
 * Projects points onto a sphere and compares spheres by centre and radius, within the tolerances
 * of the helpers.
 */
#include "values/sph_3d.h"

#include "values/cir_3d.h"
#include "values/pla_3d.h"

HXL3_vec_3d HXL3_sph_3d::project(const HXL3_vec_3d& point) const {
  // The centre is equally far from all places, so the one along the x axis is taken there.
  return centre + radius * unit_or(point - centre, HXL3_dir_3d::x_axis());
}

// --- Mirror images and incidence ---

bool HXL3_sph_3d::is_mirror_image(const HXL3_geometry& image, const HXL3_pla_3d& mirror) const {
  return HXL3_is_mirror_image(centre, image, mirror);
}

bool HXL3_sph_3d::equals(const HXL3_sph_3d& other) const {
  return HXL3_equal_lengths(radius, other.radius) && coincident(centre, other.centre);
}

bool HXL3_sph_3d::contains_point(const HXL3_vec_3d& point) const {
  return HXL3_equal_lengths(distance(point, centre), radius);
}
