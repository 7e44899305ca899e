#pragma once

#include <span>

#include "closed_forms/gradient.h"
#include "closed_forms/placing_cases.h"
#include "values/offset_surface.h"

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
