// How well surfaces determine the point where they meet.

#include <algorithm>

#include "closed_forms/point_on_surfaces.h"
#include "foundation/short_list.h"
#include "model/class_pair_table.h"

namespace {

// Whatever is parallel to one direction leaves that free, and so determines two freedoms at the most. Which
// directions are parallel or perpendicular is known before the geometry is where it belongs.
bool are_known_dependent(std::span<const HXL3_offset_surface> surfaces) {
  const auto is_plane = [](const HXL3_offset_surface& s) {
    return s.shape == HXL3_offset_surface::form::plane;
  };
  for (const HXL3_offset_surface& along : surfaces) {
    if (along.shape == HXL3_offset_surface::form::sphere) continue;
    const auto runs_along = [&](const HXL3_offset_surface& s) {
      if (s.shape == HXL3_offset_surface::form::sphere) return false;
      return is_plane(s) ? related_class(s.core.direction, along.core.direction)
                         : same_class(s.core.direction, along.core.direction);
    };
    if (is_plane(along)) {
      for (const HXL3_offset_surface* other = &along + 1; other != surfaces.data() + surfaces.size(); ++other)
        if (is_plane(*other) && same_class(other->core.direction, along.core.direction)) return true;
    } else if (std::ranges::all_of(surfaces, runs_along)) {
      int taken = 0;
      for (const HXL3_offset_surface& each : surfaces) taken += each.is_line() ? 2 : 1;
      if (taken > 2) return true;
    }
  }
  return false;
}

}  // namespace

double HXL3_independence_of_surfaces(const HXL3_vec_3d& point,
                                     std::span<const HXL3_offset_surface> surfaces) {
  if (are_known_dependent(surfaces)) return HXL3_unplaceable_measure;
  HXL3_short_list<HXL3_gradient, HXL3_most_surfaces> gradients;
  for (const HXL3_offset_surface& surface : surfaces) gradients.add(HXL3_gradient_of(surface, point));
  if (gradients.size() < 2) return HXL3_surely_placeable;
  if (gradients.size() == 2) return HXL3_gradient_independence(gradients[0], gradients[1]);
  double best = 0.0;
  for (int i = 0; i < gradients.size(); ++i)
    for (int j = i + 1; j < gradients.size(); ++j)
      for (int k = j + 1; k < gradients.size(); ++k)
        best = std::max(best, HXL3_gradient_independence(gradients[i], gradients[j], gradients[k]));
  return best;
}
