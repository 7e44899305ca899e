// How well surfaces determine the point where they meet.

#include <algorithm>

#include "closed_forms/point_on_surfaces.h"
#include "foundation/short_list.h"

// Takes the gradient of each surface at the point and rates how independent these are. Fewer than
// two can't depend on each other and count as surely placeable.
double HXL3_independence_of_surfaces(const HXL3_vec_3d& point,
                                     std::span<const HXL3_offset_surface> surfaces) {
  HXL3_short_list<HXL3_gradient, HXL3_most_surfaces> gradients;
  for (const HXL3_offset_surface& surface : surfaces) gradients.add(HXL3_gradient_of(surface, point));
  if (gradients.size() < 2) return HXL3_surely_placeable;
  if (gradients.size() == 2) return HXL3_gradient_independence(gradients[0], gradients[1]);
  // The best triple decides, so further dependent surfaces don't lower the result: four surfaces
  // give four triples, and one good one is enough.
  double best = 0.0;
  for (int i = 0; i < gradients.size(); ++i)
    for (int j = i + 1; j < gradients.size(); ++j)
      for (int k = j + 1; k < gradients.size(); ++k)
        best = std::max(best, HXL3_gradient_independence(gradients[i], gradients[j], gradients[k]));
  return best;
}
