#pragma once

#include <optional>

#include "resolve/fixed_constraint.h"

// The place where a constraint ends on one of its geometries that is known by evaluation; the fixed one
// unless another is named. None where that has no tangent or normal.

// Of a curve, or a circle that counts as one.
std::optional<HXL3_ray_3d> HXL3_tangent_at_contact(const HXL3_fixed_constraint& to,
                                                   const HXL3_geometry* end = nullptr);
// Of a sweep or another surface.
std::optional<HXL3_ray_3d> HXL3_normal_at_contact(const HXL3_fixed_constraint& to,
                                                  const HXL3_geometry* end = nullptr);
