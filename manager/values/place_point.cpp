/*
 * Moves a point to a given distance from a point, line or circle, and turns a direction to one or
 * two given angles with axes. The present value decides what the constraint leaves open, and a
 * fixed direction steps in where it decides nothing, as for a point on its centre. Placing at two
 * angles falls back on placing at one when the axes are parallel, and HXL3_direction_side tells
 * which of its two mirror solutions a direction is.
 */
#include "values/place_point.h"

#include <cmath>

#include "foundation/globals.h"
#include "values/cir_3d.h"
#include "values/freedom_status.h"
#include "values/pla_3d.h"
#include "values/ray_3d.h"

// --- Points ---

void HXL3_place_point_at_distance_from_point(HXL3_vec_3d& point, const HXL3_vec_3d& centre, double distance) {
  point = centre + distance * unit_or(point - centre, HXL3_dir_3d::x_axis());
}

void HXL3_place_point_at_distance_from_line(HXL3_vec_3d& point, const HXL3_ray_3d& line, double distance,
                                            const HXL3_dir_3d* towards) {
  const bool follows = towards && perpendicular(*towards, line.direction);
  point = line.project(point) + distance * (follows ? *towards : line.normal_to_point(point));
}

// Straight away from the nearest place of the circle, or towards it. Beyond the axis another place would be
// nearer, so the point stays on it.
void HXL3_place_point_at_distance_from_circle(HXL3_vec_3d& point, const HXL3_cir_3d& circle,
                                              double distance) {
  const auto& [centre, along] = circle.axis;
  // Taken before the point is overwritten, since its sign later picks the side of the circle's
  // plane.
  const double height = dot(point - centre, along);
  const HXL3_dir_3d outward = unit_or(HXL3_perpendicular_offset(centre, point, along), circle.e1);
  const HXL3_vec_3d rim = centre + circle.radius * outward;
  point = rim + distance * unit_or(point - rim, along);
  if (dot(point - centre, outward) >= 0.0) return;
  // On the axis the whole rim is equally far away: radius 3 and distance 5 give a height of 4. The
  // point gets beyond the axis only if the distance is at least the radius, so the 0 merely
  // catches rounding.
  const double raised = std::sqrt(std::max(0.0, (distance - circle.radius) * (distance + circle.radius)));
  point = centre + (height < 0.0 ? -raised : raised) * along;
}

// --- Directions ---

int HXL3_place_direction_at_angle(HXL3_dir_3d& direction, const HXL3_dir_3d& axis, double angle) {
  const HXL3_vec_3d across = cross(axis, cross(direction, axis));
  const HXL3_dir_3d outward = HXL3_is_zero_angle(length(across)) ? any_perpendicular(axis) : unit(across);
  const double sine = std::sin(angle);
  direction = unit(std::cos(angle) * axis + sine * outward);
  // At an angle of 0 or a half turn the direction is fixed entirely, which takes two freedoms.
  // Otherwise it can still turn about the axis.
  return HXL3_is_zero_angle(sine) ? 2 : 1;
}

int HXL3_place_direction_at_two_angles(HXL3_dir_3d& direction, const HXL3_dir_3d& axis_a,
                                       const HXL3_dir_3d& axis_b, double angle_a, double angle_b,
                                       const HXL3_freedom_status& choice) {
  const double resolution = HXL3_angular_resolution();
  const double cosine_a = std::cos(angle_a);
  const double cosine_b = std::cos(angle_b);

  HXL3_dir_3d normal;
  const double sine_between = unit_normal(axis_a, axis_b, normal);
  if (sine_between < resolution) {
    // For opposite axes the second angle is measured from the other end: 60 and 120 degrees then
    // mean the same cone.
    const double same_cosine_b = dot(axis_a, axis_b) < 0 ? -cosine_b : cosine_b;
    if (std::abs(cosine_a - same_cosine_b) >= resolution) return HXL3_no_placement;
    return HXL3_place_direction_at_angle(direction, axis_a, angle_a);
  }

  // The solution is the sum of three parts: along the axis with the smaller angle, across it in the plane of
  // the axes, and along their normal.
  const double sine_a = std::abs(std::sin(angle_a));
  const double sine_b = std::abs(std::sin(angle_b));
  const bool from_a = sine_a - sine_b < resolution;
  const HXL3_dir_3d& axis = from_a ? axis_a : axis_b;
  const HXL3_dir_3d& other_axis = from_a ? axis_b : axis_a;
  const double sine = from_a ? sine_a : sine_b;
  // Solves for the part that gives the right cosine with the other axis too. For axes x and y and
  // two angles of 60 degrees it is -0.5 along -y, and the height is the root of 0.75 - 0.25, about
  // 0.71.
  const double across = dot(cosine_a * axis_a - cosine_b * axis_b, other_axis) / sine_between;

  const double rest = (sine - across) * (sine + across);
  const double tolerance = resolution * (sine + resolution);
  if (rest < -tolerance) return HXL3_no_placement;
  // Where the cones just touch, both mirror solutions fall together in the plane of the axes.
  const double height = rest < tolerance ? 0 : std::sqrt(rest);
  const HXL3_vec_3d in_plane = (from_a ? cosine_a : cosine_b) * axis + across * cross(axis, normal);
  direction = unit(in_plane + (choice.choice() ? -height : height) * normal);
  return 2;
}

HXL3_freedom_status HXL3_direction_side(const HXL3_dir_3d& direction, const HXL3_dir_3d& axis_a,
                                        const HXL3_dir_3d& axis_b) {
  const double side = dot(cross(axis_a, axis_b), direction);
  return HXL3_freedom_status().set(side < -HXL3_angular_resolution());
}
