/*
 * Works out which boundary points lie closest on a known common normal, and what stands for a
 * curve point while such a normal is sought.
 */
#include "values/common_normal.h"

#include <initializer_list>
#include <limits>

#include "foundation/globals.h"

HXL3_geo_3d HXL3_partner_on_curve(const HXL3_ray_3d& tangent, const HXL3_geo_3d& other) {
  const HXL3_geo_3d core = other.geo();
  const bool is_round = other.cyl() || other.sph();
  const bool runs_along = core.ray() && parallel(core.ray()->direction, tangent.direction);
  // A tangent parallel to the axis would leave the normal undetermined, so the point is passed on
  // then.
  if (is_round && !runs_along && coincident(core.project(tangent.point), tangent.point)) return tangent;
  return tangent.point;
}

bool HXL3_common_normal::nearest_pair(double radius, double other_radius, HXL3_vec_3d& on_this,
                                      HXL3_vec_3d& on_other) const {
  const double resolution = HXL3_linear_resolution();
  double best = std::numeric_limits<double>::max();
  bool is_best_unique = true;
  // The facing pair is tried first and wins ties. With cores 10 apart and radii 2 and 3, the gaps
  // are 5, 9, 11 and 15.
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
        // A radius of 0 yields the same pair twice, which isn't a tie.
        is_best_unique = false;
      }
    }
  }
  return is_unique && is_best_unique;
}
