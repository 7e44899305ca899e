#pragma once

#include <optional>

#include "values/moving_shape.h"

// A pair of points with a common normal, on the cores of two values. There the distance is stationary,
// whether the values are disjoint, touch or intersect.
struct HXL3_common_normal_pair {
  std::array<HXL3_moving_shape::parameters, 2> at{};
  std::array<HXL3_vec_3d, 2> points;
  HXL3_dir_3d normal;
  double distance = 0.0;  // of the second point along the normal; may be negative
  double error = 0.0;     // largest cosine between the normal and a tangent
};
// Beside an end, or along a line of contact, the input is rounded and the normal has an error of this size.
inline constexpr double HXL3_rounded_normal_error = 1e-8;

// By Newton's method from the given parameters. None when it doesn't converge. A pair at an end or an edge
// has no common normal.
std::optional<HXL3_common_normal_pair> HXL3_find_common_normal(
    const HXL3_moving_shape& first, const HXL3_moving_shape& second,
    const std::array<HXL3_moving_shape::parameters, 2>& from, bool assume_parallel = false,
    double most_error = HXL3_rounded_normal_error);

// The normal of the first surface of a pair, where a plane counts before other surfaces. Zero for two curves.
HXL3_vec_3d HXL3_surface_normal_of_pair(const std::array<const HXL3_moving_shape*, 2>& shapes,
                                        const std::array<HXL3_surface_evaluation, 2>& now);
