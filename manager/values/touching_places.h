#pragma once

#include <optional>

#include "values/normal_search.h"

// Places where two values would touch if the second one were shifted.
struct HXL3_touching_places {
  std::array<HXL3_moving_place::parameters, 2> at{};
  std::array<HXL3_vec_3d, 2> points;  // on the cores
  HXL3_dir_3d normal;
  HXL3_vec_3d gap;  // by which the second one has to come nearer
  bool is_at_end = false;
};

// Walks there from the given places, to where that is the shortest way, also next to an end or an edge. Where
// they touch, the second core lies that far out on the normal.
std::optional<HXL3_touching_places> HXL3_find_touching_places(
    const HXL3_moving_place& first, const HXL3_moving_place& second,
    const std::array<HXL3_moving_place::parameters, 2>& from, double out);
