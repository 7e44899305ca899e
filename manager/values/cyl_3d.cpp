#include "values/cyl_3d.h"

#include "foundation/globals.h"
#include "values/chord.h"
#include "values/cir_3d.h"
#include "values/freedom_status.h"
#include "values/pla_3d.h"
#include "values/sph_3d.h"

HXL3_vec_3d HXL3_cyl_3d::project(const HXL3_vec_3d& point) const {
  const HXL3_vec_3d foot = axis.project(point);
  const HXL3_vec_3d spoke = point - foot;
  const double reach = length(spoke);
  if (HXL3_is_zero_length(reach)) return foot + radius * any_perpendicular(axis.direction);
  return foot + radius / reach * spoke;
}

// --- Meetings ---

HXL3_meeting HXL3_cyl_3d::intersect_line(HXL3_vec_3d& point, const HXL3_ray_3d& line,
                                         const HXL3_freedom_status* choice) const {
  HXL3_vec_3d on_axis, on_line;
  if (!axis.closest_points(on_axis, on_line, line)) {
    const HXL3_vec_3d foot = line.project(point);
    point = project(foot);
    return coincident(foot, point) ? HXL3_meeting::many : HXL3_meeting::none;
  }
  // Seen along the axis the line crosses a circle; along the line itself that chord is longer by the slope.
  HXL3_chord chord = HXL3_chord::of_line(on_axis, on_line, line.direction, radius);
  chord.half_length /= length(cross(axis.direction, line.direction));
  return chord.choose(point, choice);
}

HXL3_meeting HXL3_cyl_3d::intersect_sphere(HXL3_vec_3d& point, const HXL3_sph_3d& sphere,
                                           const HXL3_freedom_status* choice) const {
  const double resolution = HXL3_linear_resolution();
  const HXL3_vec_3d level = axis.project(sphere.centre);
  const HXL3_cir_3d section(level, axis.direction, radius);
  const double offset = distance(sphere.centre, level);
  const double sum = radius + sphere.radius;
  const double difference = radius - sphere.radius;
  if (offset > sum + resolution || offset < difference - resolution) return HXL3_meeting::none;

  if (offset > sum - resolution || offset < difference + resolution) {
    const bool is_centred = offset < resolution;  // and so touches along the whole section
    point = section.project(is_centred ? point : sphere.centre);
    return is_centred ? HXL3_meeting::many : HXL3_meeting::one;
  }

  // Along the ruling through the hint, else to the nearest ruling that still reaches the sphere.
  point = project(point);
  const HXL3_ray_3d ruling(point, axis.direction);
  if (sphere.intersect_line(point, ruling, choice) != HXL3_meeting::none) return HXL3_meeting::many;
  point = section.project(ruling.point);
  const HXL3_cir_3d equator(sphere.centre, axis.direction, sphere.radius);
  const HXL3_meeting meeting = section.intersect_coplanar_circle(point, equator);
  return meeting == HXL3_meeting::none ? HXL3_meeting::none : HXL3_meeting::many;
}

HXL3_meeting HXL3_cyl_3d::intersect_plane(HXL3_ray_3d& first, HXL3_ray_3d& second,
                                          const HXL3_pla_3d& plane) const {
  if (!perpendicular(axis.direction, plane.normal)) return HXL3_meeting::none;
  const HXL3_vec_3d foot = plane.project(axis.point);
  const HXL3_dir_3d across = unit(cross(plane.normal, axis.direction));
  const HXL3_chord chord = HXL3_chord::of_line(axis.point, foot, across, radius);
  if (chord.meeting == HXL3_meeting::none) return HXL3_meeting::none;
  first = {chord.first(), axis.direction};
  second = {chord.second(), axis.direction};
  return chord.meeting;
}

HXL3_meeting HXL3_cyl_3d::intersect_cylinder(HXL3_ray_3d& first, HXL3_ray_3d& second,
                                             const HXL3_cyl_3d& other) const {
  if (!parallel(axis.direction, other.axis.direction)) return HXL3_meeting::none;
  const HXL3_chord chord = HXL3_chord::of_circles(axis.point, radius, other.axis.project(axis.point),
                                                  other.radius, -axis.direction);
  if (chord.meeting == HXL3_meeting::none || chord.meeting == HXL3_meeting::many) return HXL3_meeting::none;
  first = {chord.first(), axis.direction};
  second = {chord.second(), axis.direction};
  return chord.meeting;
}

HXL3_meeting HXL3_cyl_3d::sphere_section(HXL3_cir_3d& circle, const HXL3_sph_3d& sphere,
                                         const HXL3_freedom_status* choice) const {
  // Each ruling cuts the sphere on both circles, or touches it at the equator.
  const HXL3_vec_3d on_ruling = sphere.centre + radius * any_perpendicular(axis.direction);
  const HXL3_chord ruling = HXL3_chord::of_line(sphere.centre, on_ruling, axis.direction, sphere.radius);
  if (ruling.meeting == HXL3_meeting::none) return HXL3_meeting::none;
  const double height = choice && !choice->choice() ? -ruling.half_length : ruling.half_length;
  circle = HXL3_cir_3d(sphere.centre + height * axis.direction, axis.direction, radius);
  return HXL3_meeting::many;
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
