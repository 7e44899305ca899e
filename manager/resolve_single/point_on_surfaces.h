#pragma once

#include <span>

#include "resolve_single/gradient.h"
#include "resolve_single/placing_cases.h"

// All points at a given distance from a plane, a line or another point. At distance 0 from a line or a point
// that is the line or the point itself.
struct HXL3_offset_surface {
  enum class form { plane, cylinder, sphere };

  static HXL3_offset_surface from(const HXL3_vec_3d& centre, double distance) {
    return {form::sphere, {centre, {}}, std::abs(distance)};
  }
  static HXL3_offset_surface from(const HXL3_ray_3d& axis, double distance) {
    return {form::cylinder, axis, std::abs(distance)};
  }
  // Counted along the normal.
  static HXL3_offset_surface from(const HXL3_pla_3d& plane, double distance) {
    return {form::plane, {plane.point, plane.normal}, distance};
  }

  bool is_line() const { return shape == form::cylinder && HXL3_is_zero_length(distance); }
  bool is_point() const { return shape == form::sphere && HXL3_is_zero_length(distance); }
  HXL3_pla_3d plane() const { return {core.point + distance * core.direction, core.direction}; }
  double distance_of(const HXL3_vec_3d& point) const;  // from the core
  HXL3_gradient gradient(const HXL3_vec_3d& point) const;

  form shape;
  HXL3_ray_3d core;  // of a plane its normal
  double distance;
};

inline constexpr int HXL3_most_surfaces = 6;

// Places a point on up to three independent surfaces, and as near to where it is as these leave it. It has a
// closed form if the surfaces can be reduced to planes and one round surface:
//
// - Two spheres meet in a plane, as do two parallel cylinders, and a cylinder and a sphere around a point of
//   its axis.
// - What meets in a plane are lines and circles, unless a cylinder crosses it at an angle.
//
// More than geometry that is called a point is placed by this. Seen along its direction, a line is a point: a
// parallel line is then a cylinder around it, any other line is a plane, and so on.
HXL3_closed_form HXL3_place_on_surfaces(HXL3_vec_3d& point, std::span<const HXL3_offset_surface> surfaces,
                                        HXL3_branch& branch);

// How well they determine the point; a measure (single_resolver.h).
double HXL3_independence_of_surfaces(const HXL3_vec_3d& point, std::span<const HXL3_offset_surface> surfaces);
