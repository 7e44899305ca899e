#pragma once

// How the engine measures endless lines and planes, whatever the resolutions of a dimension system are. The
// rest is in the values themselves: see HXL3_ray_3d::distance_to_point and its like.

#include <optional>

#include "values/pla_3d.h"

// Six doubles: a point, then a direction or normal of any length.
HXL3_ray_3d read_line(const double* line);
HXL3_pla_3d read_plane(const double* plane);

struct nearest_points {
  HXL3_vec_3d on_first;
  HXL3_vec_3d on_second;
};
// Parallel lines are as close everywhere: then the place is the point of the first. They are parallel when
// the sine between them is less than this.
nearest_points where_closest(const HXL3_ray_3d& first, const HXL3_ray_3d& second, double parallel = 1e-6);
inline double distance(const HXL3_ray_3d& a, const HXL3_ray_3d& b) {
  const auto [on_a, on_b] = where_closest(a, b);
  return distance(on_a, on_b);
}

// Nothing when the cosine between direction and normal isn't above the tolerance.
std::optional<HXL3_vec_3d> meeting_point(const HXL3_pla_3d& plane, const HXL3_ray_3d& line, double tolerance);
