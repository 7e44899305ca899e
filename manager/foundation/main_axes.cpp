/*
 * Groups parallel directions with a count for each group, then takes the perpendicular pair with
 * the highest joint count and completes it with a cross product.
 */
#include "foundation/main_axes.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "foundation/thresholds.h"

HXL3_main_axes::HXL3_main_axes(std::span<const HXL3_dir_3d> of_geometry) {
  struct candidate {
    HXL3_dir_3d along;
    int count;  // of directions that are parallel to it
  };
  std::vector<candidate> candidates;
  // Directions that a search has found are less exact than the resolution.
  for (const HXL3_dir_3d& each : of_geometry) {
    // The length of a cross product ignores sign, so opposite directions share a candidate, which
    // keeps the first one seen.
    const auto known = std::ranges::find_if(candidates, [&each](const candidate& other) {
      return length(cross(each, other.along)) < HXL3_negligible;
    });
    if (known == candidates.end())
      candidates.push_back({each, 1});
    else
      ++known->count;
  }
  // Ties keep the earlier pair: with counts 3, 2, 2 along x, y, z, the pair x, y wins with 5.
  int most = 0;
  for (auto first = candidates.begin(); first != candidates.end(); ++first)
    for (auto second = first + 1; second != candidates.end(); ++second)
      if (first->count + second->count > most &&
          std::abs(dot(first->along, second->along)) < HXL3_negligible) {
        most = first->count + second->count;
        axes_ = {first->along, second->along, unit(cross(first->along, second->along))};
      }
  are_known_ = most > 0;
}

HXL3_dir_3d HXL3_main_axes::perpendicular_to(const HXL3_dir_3d& direction) const {
  constexpr double clearly = 1e-6;  // rounding errors mustn't decide
  HXL3_dir_3d nearest = axes_[0];
  for (const HXL3_dir_3d& each : axes_)
    if (std::abs(dot(each, direction)) < std::abs(dot(nearest, direction)) - clearly) nearest = each;
  // For a unit direction the smallest of the three cosines is at most about 0.58, so this
  // remainder stays far from zero.
  return unit(nearest - dot(nearest, direction) * direction);
}
