#include "values/sph_3d.h"

#include "values/chord.h"
#include "values/cir_3d.h"
#include "values/pla_3d.h"

HXL3_vec_3d HXL3_sph_3d::project(const HXL3_vec_3d& point) const {
  return centre + radius * unit_or(point - centre, HXL3_dir_3d::x_axis());
}

HXL3_meeting HXL3_sph_3d::intersect_line(HXL3_vec_3d& point, const HXL3_ray_3d& line,
                                         const HXL3_freedom_status* choice) const {
  return HXL3_chord::of_line(centre, line.project(centre), line.direction, radius).choose(point, choice);
}

HXL3_meeting HXL3_sph_3d::plane_section(HXL3_cir_3d& circle, const HXL3_pla_3d& plane) const {
  const HXL3_vec_3d foot = plane.project(centre);
  const HXL3_chord chord = HXL3_chord::of_line(centre, foot, any_perpendicular(plane.normal), radius);
  if (chord.meeting == HXL3_meeting::none) return HXL3_meeting::none;
  circle = HXL3_cir_3d(foot, plane.normal, chord.half_length);
  return chord.meeting == HXL3_meeting::one ? HXL3_meeting::one : HXL3_meeting::many;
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
