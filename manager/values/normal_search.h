#pragma once

#include <optional>

#include "values/moving_place.h"

// Two places with a common normal, on the cores of their values: there the distance is stationary, whether
// the two are apart, touch or cut each other.
struct HXL3_places_on_normal {
  std::array<HXL3_moving_place::parameters, 2> at{};
  std::array<HXL3_vec_3d, 2> points;
  HXL3_dir_3d way;     // to the second one, or away from it
  double ahead = 0.0;  // how far that lies along it
  double lean = 0.0;   // by which it is off
};
// What touches an end, or all along a line, leans there as the model was rounded.
inline constexpr double HXL3_rounded_lean = 1e-8;

// Walks there from the given places, by Newton's method. None, when it doesn't find any: a normal at an end
// or an edge doesn't count.
std::optional<HXL3_places_on_normal> HXL3_find_common_normal(
    const HXL3_moving_place& first, const HXL3_moving_place& second,
    const std::array<HXL3_moving_place::parameters, 2>& from, bool lie_along = false,
    double most_lean = HXL3_rounded_lean);

// The normal of the plane or the surface where one of two places is, or of the first of two. A zero vector
// when neither has any.
HXL3_vec_3d HXL3_normal_across(const std::array<const HXL3_moving_place*, 2>& places,
                               const std::array<HXL3_surface_evaluation, 2>& now);
