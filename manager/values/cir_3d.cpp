/*
 * Answers geometric questions about a circle: closest points, evaluation by parameter, mirror
 * images, and what it lies on. closest_point() is the base on which project(), the distance to a
 * point, the angle and the test for a point on the circle rest. The frame e1, e2 fixes where the
 * parameter starts, but equals() ignores it, so equal circles can give one point different angles.
 */
#include "values/cir_3d.h"

#include <cmath>
#include <numbers>

#include "values/common_normal.h"
#include "values/cyl_3d.h"
#include "values/help_point.h"
#include "values/pla_3d.h"
#include "values/sph_3d.h"

HXL3_cir_3d::HXL3_cir_3d(const HXL3_vec_3d& centre, const HXL3_dir_3d& direction, double circle_radius)
    : axis(centre, direction), radius(circle_radius) {
  complete_frame(axis.direction, e1, e2);
}

HXL3_cir_3d::HXL3_cir_3d(const HXL3_ray_3d& line, double circle_radius, const HXL3_dir_3d& first,
                         const HXL3_dir_3d& second)
    : axis(line), e1(first), e2(second), radius(circle_radius) {}

// --- Closest points ---

bool HXL3_cir_3d::closest_point(HXL3_vec_3d& on_circle, const HXL3_vec_3d& point) const {
  // Subtracting the projection on the axis drops the height, so points off the plane work too. For
  // radius 2 about the z axis, centred at the origin, (3,4,7) has the spoke (3,4,0) and lands on
  // (1.2,1.6,0). For a point on the axis an arbitrary place on the circle is taken.
  const HXL3_vec_3d spoke = point - axis.project(point);
  const double spoke_length = length(spoke);
  const bool is_unique = !HXL3_is_zero_length(spoke_length);
  on_circle =
      axis.point + (is_unique ? radius / spoke_length * spoke : radius * any_perpendicular(axis.direction));
  return is_unique;
}

HXL3_vec_3d HXL3_cir_3d::project(const HXL3_vec_3d& point) const {
  HXL3_vec_3d on_circle;
  closest_point(on_circle, point);
  return on_circle;
}

double HXL3_cir_3d::distance_to_point(const HXL3_vec_3d& point) const {
  return distance(point, project(point));
}

// --- By parameter ---

HXL3_curve_evaluation HXL3_cir_3d::evaluate(double t, HXL3_discontinuity_side) const {
  const HXL3_vec_3d spoke = radius * (std::cos(t) * e1 + std::sin(t) * e2);
  return {axis.point + spoke, radius * (std::cos(t) * e2 - std::sin(t) * e1), -spoke};
}

HXL3_parameter_range HXL3_cir_3d::parameter_range() const { return {0.0, 2.0 * std::numbers::pi, true}; }

double HXL3_cir_3d::angle_of(const HXL3_vec_3d& point) const {
  const HXL3_vec_3d spoke = project(point) - axis.point;
  // atan2 answers from -π to π, and the wrap moves this into the range of the circle: a point
  // towards -e2 gives -π/2 and becomes 3π/2.
  return HXL3_clamp_or_wrap_parameter(parameter_range(), std::atan2(dot(spoke, e2), dot(spoke, e1)));
}

bool HXL3_cir_3d::tangent_at(HXL3_dir_3d& tangent, const HXL3_help_point& where) const {
  const HXL3_vec_3d point = where.point();
  if (!HXL3_is_zero_length(distance_to_point(point))) return false;
  // At parameter 0 this is e1 × axis = -e2, opposite to the derivative in evaluate().
  tangent = unit(cross(point - axis.point, axis.direction));
  return true;
}

// --- Mirror images and incidence ---

HXL3_cir_3d HXL3_cir_3d::reflect(const HXL3_pla_3d& mirror) const { return {axis.reflect(mirror), radius}; }

bool HXL3_cir_3d::is_mirror_image(const HXL3_geometry& image, const HXL3_pla_3d& mirror) const {
  // The axis as a line would leave the place along it open, and the plane of the circle settles
  // it.
  return axis.is_mirror_image(image, mirror) && HXL3_pla_3d(*this).is_mirror_image(image, mirror);
}

bool HXL3_cir_3d::equals(const HXL3_cir_3d& other) const {
  return HXL3_equal_lengths(radius, other.radius) && coincident(axis.point, other.axis.point) &&
         parallel(axis.direction, other.axis.direction);
}

bool HXL3_cir_3d::lies_in_plane(const HXL3_pla_3d& other) const {
  return HXL3_pla_3d(*this).coincides(other);
}

bool HXL3_cir_3d::lies_on_cylinder(const HXL3_cyl_3d& cylinder) const {
  return parallel(axis.direction, cylinder.axis.direction) && HXL3_equal_lengths(radius, cylinder.radius) &&
         cylinder.axis.contains_point(axis.point);
}

bool HXL3_cir_3d::lies_on_sphere(const HXL3_sph_3d& sphere) const {
  // A plane cuts a sphere in one circle at most, and three points fix a circle, so these four ends
  // of two diameters stand for the whole circle.
  const HXL3_vec_3d first = radius * e1;
  const HXL3_vec_3d second = radius * e2;
  return sphere.contains_point(axis.point + first) && sphere.contains_point(axis.point - first) &&
         sphere.contains_point(axis.point + second) && sphere.contains_point(axis.point - second);
}

bool HXL3_cir_3d::contains_point(const HXL3_vec_3d& point) const {
  return HXL3_is_zero_length(distance_to_point(point));
}
