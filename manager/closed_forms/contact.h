#pragma once

#include <optional>

#include "closed_forms/fixed_constraint.h"

// The place where a constraint ends on one of its geometries that is known by evaluation; the fixed one
// unless another is named. None where that has no tangent or normal.

// Of a curve, or a circle that counts as one.
std::optional<HXL3_ray_3d> HXL3_tangent_at_contact(const HXL3_fixed_constraint& to,
                                                   const HXL3_geometry* end = nullptr);
// Of a sweep or another surface.
std::optional<HXL3_ray_3d> HXL3_normal_at_contact(const HXL3_fixed_constraint& to,
                                                  const HXL3_geometry* end = nullptr);

// The letter of a constraint for geometry that is met at a place. A circle counts as the curve that it is
// when the constraint says on which side; by its axis it says nothing about the place.
char HXL3_contact_letter(const HXL3_fixed_constraint& to);

// What known geometry is at the contact with something else: a point, a line or the tangent of a curve, or a
// plane or the tangent plane of a surface. On a line or a plane it lies beside where the other geometry is
// now.
struct HXL3_geometry_at_contact {
  enum class form { none, point, line, plane };

  HXL3_geometry_at_contact(const HXL3_fixed_constraint& to, const HXL3_vec_3d& now);

  form shape = form::none;
  HXL3_vec_3d point;
  HXL3_dir_3d direction;  // the tangent or the normal
};

// The part of a direction across an axis; any perpendicular where there is none.
HXL3_dir_3d HXL3_turn_across(const HXL3_dir_3d& axis, const HXL3_dir_3d& direction);
