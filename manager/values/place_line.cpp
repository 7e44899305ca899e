#include "values/place_line.h"

#include <cmath>

#include "foundation/globals.h"
#include "values/chord.h"
#include "values/cir_3d.h"
#include "values/freedom_status.h"
#include "values/pla_3d.h"
#include "values/ray_3d.h"

namespace {

double linear_resolution() { return HXL3_current_g3_globals().linear_resolution; }
double angular_resolution() { return HXL3_current_g3_globals().angular_resolution; }

HXL3_freedom_status choice_of(bool takes_other) { return HXL3_freedom_status().set(takes_other); }

void move_across_to(HXL3_ray_3d& line, const HXL3_vec_3d& point) {
  line.point += point - line.project(point);
}

// Moves the line across itself by given steps along two normals; false when the normals and the line lie in
// one plane.
bool move_along_normals(HXL3_ray_3d& line, const HXL3_vec_3d& normal_a, double step_a,
                        const HXL3_vec_3d& normal_b, double step_b) {
  const double determinant = dot(line.direction, cross(normal_a, normal_b));
  if (HXL3_is_zero_angle(determinant)) return false;
  line.point +=
      (step_a * cross(normal_b, line.direction) + step_b * cross(line.direction, normal_a)) / determinant;
  return true;
}

// How far the line passes beside the way from one point to the other: positive to its left, seen from the tip
// of the line's direction.
double side_of_baseline(const HXL3_ray_3d& line, const HXL3_vec_3d& a, const HXL3_vec_3d& b) {
  const HXL3_vec_3d baseline = HXL3_perpendicular_offset(a, b, line.direction);
  return is_zero(baseline) ? 0 : dot(cross(line.direction, unit(baseline)), line.point - a);
}

// Seen along the line, it's a point at given distances from two others: a meeting point of two circles. The
// normal, the line's direction or its opposite, says which of the two is the first.
int place_at_two_distances(HXL3_ray_3d& line, const HXL3_vec_3d& a, const HXL3_vec_3d& b, double distance_a,
                           double distance_b, const HXL3_vec_3d& normal, const HXL3_freedom_status* choice) {
  const HXL3_pla_3d across(line.point, line.direction);
  const HXL3_chord chord = HXL3_chord::of_circles(across.project(a), std::abs(distance_a), across.project(b),
                                                  std::abs(distance_b), normal);
  if (chord.meeting == HXL3_meeting::none) return HXL3_no_placement;
  if (chord.meeting == HXL3_meeting::many)
    return HXL3_place_line_at_distance_from_point(line, a, std::abs(distance_a));
  chord.choose(line.point, choice);
  return 2;
}

}  // namespace

// --- From points ---

int HXL3_place_line_at_distance_from_point(HXL3_ray_3d& line, const HXL3_vec_3d& point, double distance,
                                           const HXL3_dir_3d* away) {
  const HXL3_dir_3d substitute = -any_perpendicular(line.direction);
  const HXL3_dir_3d outward = away ? (perpendicular(*away, line.direction) ? *away : substitute)
                                   : unit_or(line.project(point) - point, substitute);
  move_across_to(line, point + distance * outward);
  return HXL3_is_zero_length(distance) ? 2 : 1;
}

int HXL3_place_line_at_distances_from_two_points(HXL3_ray_3d& line, const HXL3_vec_3d& point_a,
                                                 const HXL3_vec_3d& point_b, double distance_a,
                                                 double distance_b, const HXL3_freedom_status& choice) {
  return place_at_two_distances(line, point_a, point_b, distance_a, distance_b, -line.direction, &choice);
}

HXL3_freedom_status HXL3_two_points_side(const HXL3_ray_3d& line, const HXL3_vec_3d& point_a,
                                         const HXL3_vec_3d& point_b) {
  return choice_of(side_of_baseline(line, point_a, point_b) < -linear_resolution());
}

// --- From lines ---

int HXL3_place_line_at_distance_from_line(HXL3_ray_3d& line, const HXL3_ray_3d& other, double distance,
                                          const HXL3_dir_3d* away) {
  const HXL3_vec_3d across = cross(line.direction, other.direction);
  HXL3_dir_3d outward = unit(across);
  if (!HXL3_is_zero_angle(length(across))) {
    if (away) outward = *away;
  } else if (HXL3_is_zero_length(distance)) {
    line.point = other.project(line.point);
    return 2;
  } else {
    outward = other.normal_to_point(line.point);
    if (away && dot(outward, *away) < -angular_resolution()) outward = -outward;
  }
  line.point += (distance - dot(line.point - other.point, outward)) * outward;
  return 1;
}

void HXL3_offset_line_from_line(HXL3_ray_3d& line, const HXL3_ray_3d& other, double distance,
                                const HXL3_dir_3d& away) {
  if (parallel(line.direction, other.direction))
    line.point = other.project(line.point) + distance * away;
  else
    line.point += (distance - dot(line.point - other.point, away)) * away;
}

int HXL3_place_line_at_distances_from_two_lines(HXL3_ray_3d& line, const HXL3_ray_3d& line_a,
                                                const HXL3_ray_3d& line_b, double distance_a,
                                                double distance_b, const HXL3_freedom_status* choice) {
  const HXL3_vec_3d across_a = cross(line.direction, line_a.direction);
  const HXL3_vec_3d across_b = cross(line.direction, line_b.direction);
  const bool is_parallel_to_a = HXL3_is_zero_angle(length(across_a));
  const bool is_parallel_to_b = HXL3_is_zero_angle(length(across_b));

  if (is_parallel_to_a && is_parallel_to_b)
    return place_at_two_distances(line, line_a.point, line_b.point, distance_a, distance_b, line.direction,
                                  choice);
  if (is_parallel_to_b)
    return HXL3_place_line_at_distances_from_two_lines(line, line_b, line_a, distance_b, distance_a, choice);

  const HXL3_dir_3d normal_b = unit(across_b);
  if (is_parallel_to_a) {
    // Seen along the line: the circle around A meets the parallel to B.
    const HXL3_vec_3d centre = line_a.project(line.point);
    const HXL3_vec_3d foot = centre + (distance_b - dot(centre - line_b.point, normal_b)) * normal_b;
    const HXL3_chord chord =
        HXL3_chord::of_line(centre, foot, cross(normal_b, line.direction), std::abs(distance_a));
    return chord.choose(line.point, choice) == HXL3_meeting::none ? HXL3_no_placement : 2;
  }

  const HXL3_dir_3d normal_a = unit(across_a);
  const double step_a = distance_a - dot(line.point - line_a.point, normal_a);
  const double step_b = distance_b - dot(line.point - line_b.point, normal_b);
  if (move_along_normals(line, normal_a, step_a, normal_b, step_b)) return 2;
  // The three directions lie in one plane: one distance settles the other.
  line.point += step_a * normal_a;
  const double excess = dot(line.point - line_b.point, normal_b) - distance_b;
  return HXL3_is_zero_length(excess) ? 1 : HXL3_no_placement;
}

HXL3_freedom_status HXL3_two_lines_side(const HXL3_ray_3d& line, const HXL3_ray_3d& line_a,
                                        bool is_parallel_to_a, const HXL3_ray_3d& line_b,
                                        bool is_parallel_to_b) {
  if (is_parallel_to_a && is_parallel_to_b)
    return choice_of(side_of_baseline(line, line_a.point, line_b.point) > linear_resolution());
  if (is_parallel_to_b) return HXL3_two_lines_side(line, line_b, true, line_a, false);
  HXL3_vec_3d on_a, on_b;
  if (!is_parallel_to_a || !line_a.closest_points(on_a, on_b, line_b)) return choice_of(false);
  const HXL3_dir_3d along_b =
      unit(HXL3_perpendicular_offset(HXL3_vec_3d::origin(), line_b.direction, line_a.direction));
  return choice_of(dot(line.point - on_a, along_b) > linear_resolution());
}

// --- From a line and a point ---

int HXL3_place_line_at_distances_from_line_and_point(HXL3_ray_3d& line, const HXL3_ray_3d& other,
                                                     const HXL3_vec_3d& point, double line_distance,
                                                     double point_distance, const HXL3_freedom_status& choice,
                                                     bool keep_point) {
  const double reach = std::abs(point_distance);
  const HXL3_vec_3d across = cross(line.direction, other.direction);
  if (HXL3_is_zero_angle(length(across))) {
    const int placed =
        place_at_two_distances(line, other.point, point, line_distance, reach, line.direction, nullptr);
    if (placed != HXL3_no_placement) return placed;
    const HXL3_dir_3d towards_other = unit_or(HXL3_perpendicular_offset(point, other.point, line.direction),
                                              any_perpendicular(line.direction));
    move_across_to(line, keep_point ? point + reach * towards_other
                                    : other.point - std::abs(line_distance) * towards_other);
    return HXL3_no_placement;
  }

  // Seen along the line, with the point as the origin: it must lie at a given height, and on a circle.
  const HXL3_dir_3d normal = unit(across);
  const double height_of_other = dot(other.point - point, normal);
  const double height = height_of_other + line_distance;
  if (std::abs(height) > reach + linear_resolution()) {
    const double kept_height = height_of_other < -linear_resolution() ? -reach : reach;
    move_across_to(line, point + (keep_point ? kept_height : height) * normal);
    return HXL3_no_placement;
  }
  const bool is_touching = std::abs(height) + linear_resolution() >= reach;
  const double aside = is_touching ? 0 : std::sqrt((reach - height) * (reach + height));
  move_across_to(
      line, point + height * normal + (choice.choice() ? -aside : aside) * cross(line.direction, normal));
  return 2;
}

HXL3_freedom_status HXL3_line_and_point_side(const HXL3_ray_3d& line, const HXL3_ray_3d& other,
                                             const HXL3_vec_3d& point) {
  HXL3_dir_3d normal;
  if (HXL3_is_zero_angle(unit_normal(line.direction, other.direction, normal))) return choice_of(false);
  return choice_of(dot(line.point - point, cross(line.direction, normal)) < -linear_resolution());
}

// --- From a line and a plane ---

int HXL3_place_line_at_distances_from_line_and_plane(HXL3_ray_3d& line, const HXL3_ray_3d& other,
                                                     const HXL3_pla_3d& plane, double line_distance,
                                                     double plane_distance,
                                                     const HXL3_freedom_status& choice) {
  const double signed_distance = choice.choice() ? -line_distance : line_distance;
  // The first solution lies on this side of the other line.
  const HXL3_vec_3d in_plane = cross(plane.normal, line.direction);
  const HXL3_vec_3d across = cross(line.direction, other.direction);
  if (HXL3_is_zero_angle(length(across))) {
    const HXL3_vec_3d centre = other.project(line.point);
    const HXL3_vec_3d foot =
        centre + (plane_distance - dot(centre - plane.point, plane.normal)) * plane.normal;
    line.point = centre + signed_distance * in_plane;
    const HXL3_chord chord = HXL3_chord::of_line(centre, foot, in_plane, std::abs(line_distance));
    return chord.choose(line.point, nullptr) == HXL3_meeting::none ? HXL3_no_placement : 2;
  }
  const HXL3_dir_3d normal = unit(dot(across, in_plane) < 0 ? -across : across);
  const double line_step = signed_distance - dot(line.point - other.point, normal);
  const double plane_step = plane_distance - dot(line.point - plane.point, plane.normal);
  return move_along_normals(line, normal, line_step, plane.normal, plane_step) ? 2 : HXL3_no_placement;
}

HXL3_freedom_status HXL3_line_and_plane_side(const HXL3_ray_3d& line, const HXL3_ray_3d& other,
                                             const HXL3_pla_3d& plane) {
  HXL3_vec_3d on_line, on_other;
  line.closest_points(on_line, on_other, other);
  return choice_of(dot(on_line - on_other, cross(plane.normal, line.direction)) < -linear_resolution());
}

// --- Tangents of circles ---

int HXL3_place_line_tangent_to_circle(HXL3_ray_3d& line, const HXL3_cir_3d& circle,
                                      const HXL3_freedom_status& choice) {
  const HXL3_vec_3d old_point = line.point;
  const HXL3_dir_3d& axis = circle.axis.direction;
  const HXL3_vec_3d across = cross(axis, line.direction);
  const HXL3_dir_3d outward = HXL3_is_zero_angle(length(across)) ? any_perpendicular(axis) : unit(across);
  line.point = circle.axis.point + (choice.choice() ? -circle.radius : circle.radius) * outward;
  line.set_dir(unit(cross(outward, axis)));
  line.point = line.project(old_point);
  return 3;
}

HXL3_freedom_status HXL3_circle_tangent_side(const HXL3_ray_3d& line, const HXL3_cir_3d& circle) {
  const HXL3_vec_3d& centre = circle.axis.point;
  const HXL3_vec_3d spoke = line.project(centre) - centre;
  return choice_of(dot(cross(spoke, line.direction), circle.axis.direction) > -linear_resolution());
}

int HXL3_place_line_tangent_to_two_circles(HXL3_ray_3d& line, const HXL3_cir_3d& circle_a,
                                           const HXL3_cir_3d& circle_b, HXL3_freedom_status choices) {
  const HXL3_freedom_status side_a = choices.take_front(1);
  const HXL3_freedom_status side_b = choices.take_front(1);
  const HXL3_freedom_status sense = choices.take_front(1);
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
  return HXL3_freedom_status().set(is_beyond(circle_a) | is_beyond(circle_b) << 1 | is_reversed << 2, 3);
}
