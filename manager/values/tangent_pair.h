#pragma once

#include <optional>

#include "values/common_normal_search.h"

// The points at which two values would touch after the shortest translation of the second one.
struct HXL3_tangent_pair {
  std::array<HXL3_moving_shape::parameters, 2> at{};
  std::array<HXL3_vec_3d, 2> points;  // on the cores
  HXL3_dir_3d normal;
  HXL3_vec_3d gap;         // from the first boundary to the second
  bool is_at_end = false;  // beside an end or an edge, where the values have a common normal only in contact
};

// From the given parameters. In contact, the second core has this distance along the normal.
std::optional<HXL3_tangent_pair> HXL3_find_tangent_pair(
    const HXL3_moving_shape& first, const HXL3_moving_shape& second,
    const std::array<HXL3_moving_shape::parameters, 2>& from, double core_distance);
