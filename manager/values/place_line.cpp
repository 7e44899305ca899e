/*
 * Moves a line to a given distance from a circle, or makes it tangent to one circle or to two of
 * one plane. Each kernel changes the line in place and projects its old point onto the new line,
 * so that the point doesn't drift along it. HXL3_two_circles_tangent_side reads from a line the
 * three choices with which the kernel for two circles finds that line again.
 */
#include "values/place_line.h"

#include <cmath>

#include "foundation/globals.h"
#include "values/cir_3d.h"
#include "values/freedom_status.h"
#include "values/pla_3d.h"
#include "values/ray_3d.h"

namespace {

double linear_resolution() { return HXL3_linear_resolution(); }

}  // namespace

// Seen along the line, the circle is an ellipse, and the line is a point that moves along the ellipse's
// normal.
void HXL3_place_line_at_distance_from_circle(HXL3_ray_3d& line, const HXL3_cir_3d& circle, double distance) {
  const HXL3_vec_3d rim = circle.nearest_to_line(line);
  const HXL3_vec_3d from_centre = rim - circle.axis.point;
  const HXL3_dir_3d tangent = unit_or(cross(circle.axis.direction, from_centre), circle.e2);
  // A line along the tangent has no single common normal with it, so the way from the centre to
  // the rim, taken across the line, stands in.
  const HXL3_dir_3d normal = parallel(tangent, line.direction)
                                 ? unit_or(HXL3_perpendicular_offset(circle.axis.point, rim, line.direction),
                                           any_perpendicular(line.direction))
                                 : common_normal(tangent, line.direction);
  const HXL3_dir_3d outward = oriented(dot(normal, from_centre) < 0.0, normal);
  const HXL3_vec_3d now = line.point;
  const bool is_inside = HXL3_is_behind(dot(line.project(rim) - rim, outward));
  // From inside, moving inwards counts only if the circle is then really that far away. With
  // radius 5 and a line parallel to the axis, 3 from it, distance 1 puts the line at 4. Distance 7
  // would put it at -2, only 3 from the opposite rim, so it goes out to 12.
  for (const double side : {is_inside ? -1.0 : 1.0, 1.0}) {
    line.point = HXL3_ray_3d(rim + side * distance * outward, line.direction).project(now);
    if (HXL3_equal_lengths(line.distance_to_point(circle.nearest_to_line(line)), distance)) return;
  }
}

// --- Tangents of circles ---

int HXL3_place_line_tangent_to_circle(HXL3_ray_3d& line, const HXL3_cir_3d& circle,
                                      const HXL3_freedom_status& choice) {
  const HXL3_vec_3d old_point = line.point;
  const HXL3_dir_3d& axis = circle.axis.direction;
  const HXL3_vec_3d across = cross(axis, line.direction);
  const HXL3_dir_3d outward = HXL3_is_zero_angle(length(across)) ? any_perpendicular(axis) : unit(across);
  line.point = circle.axis.point + (choice.choice() ? -circle.radius : circle.radius) * outward;
  // This is the old direction without its part along the axis, so the line keeps its sense.
  line.set_dir(unit(cross(outward, axis)));
  line.point = line.project(old_point);
  return 3;
}

int HXL3_place_line_tangent_to_two_circles(HXL3_ray_3d& line, const HXL3_cir_3d& circle_a,
                                           const HXL3_cir_3d& circle_b, HXL3_freedom_status choices) {
  const HXL3_freedom_status side_a = choices.take_front(1);
  const HXL3_freedom_status side_b = choices.take_front(1);
  const HXL3_freedom_status sense = choices.take_front(1);
  // A radius gets the sign of its side, so one formula serves outer and inner tangents.
  const double radius_a = side_a.choice() ? -circle_a.radius : circle_a.radius;
  const double radius_b = side_b.choice() ? -circle_b.radius : circle_b.radius;

  const HXL3_vec_3d between = circle_a.axis.point - circle_b.axis.point;
  const double gap = length(between);
  const double difference = radius_a - radius_b;
  if (HXL3_is_zero_length(gap))
    return HXL3_is_zero_length(difference) ? HXL3_place_line_tangent_to_circle(line, circle_a, side_a)
                                           : HXL3_no_placement;
  if (std::abs(difference) > gap + linear_resolution()) return HXL3_no_placement;

  // The centres are as far apart along the tangent and across it as a right triangle over their distance
  // allows.
  const bool is_touching = std::abs(difference) >= gap - linear_resolution();
  // Radii 5 and 2 on the same side with centres 5 apart give difference 3 and along 4. On opposite
  // sides the difference is 7, which has no solution. Within the resolution of touching the
  // product could be negative, hence the 0.
  const double along = is_touching ? 0 : std::sqrt((gap - difference) * (gap + difference));
  const HXL3_dir_3d& axis = circle_a.axis.direction;
  const HXL3_vec_3d old_point = line.point;
  line.set_dir(unit((sense.choice() ? -along : along) * between - difference * cross(between, axis)));
  line.point = circle_a.axis.point - radius_a * cross(line.direction, axis);
  line.point = line.project(old_point);
  return 4;
}

HXL3_freedom_status HXL3_two_circles_tangent_side(const HXL3_ray_3d& line, const HXL3_cir_3d& circle_a,
                                                  const HXL3_cir_3d& circle_b) {
  const HXL3_vec_3d outward = cross(line.direction, circle_a.axis.direction);
  const auto is_beyond = [&line, &outward](const HXL3_cir_3d& circle) {
    return dot(circle.axis.point - line.point, outward) < -linear_resolution();
  };
  const bool is_reversed =
      dot(circle_a.axis.point - circle_b.axis.point, line.direction) < -linear_resolution();
  // The order circle_a, circle_b, sense has to match the order in which the kernel takes its
  // choices.
  return HXL3_freedom_status().set(is_beyond(circle_a) | is_beyond(circle_b) << 1 | is_reversed << 2, 3);
}
