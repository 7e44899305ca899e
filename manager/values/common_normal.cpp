#include "values/common_normal.h"

#include <initializer_list>
#include <limits>

#include "foundation/globals.h"

bool HXL3_common_normal::nearest_pair(double radius, double other_radius, HXL3_vec_3d& on_this,
                                      HXL3_vec_3d& on_other) const {
  const double resolution = HXL3_current_g3_globals().linear_resolution;
  double best = std::numeric_limits<double>::max();
  bool is_best_unique = true;
  for (const double other_end : {-other_radius, other_radius}) {
    for (const double end : {radius, -radius}) {
      const HXL3_vec_3d here = from + end * direction;
      const HXL3_vec_3d there = to + other_end * direction;
      const double gap = distance(here, there);
      if (gap < best - resolution) {
        best = gap;
        is_best_unique = true;
        on_this = here;
        on_other = there;
      } else if (gap < best + resolution && !(coincident(here, on_this) && coincident(there, on_other))) {
        is_best_unique = false;
      }
    }
  }
  return is_unique && is_best_unique;
}
