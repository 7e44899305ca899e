#pragma once

// Measurements of infinite lines and planes with the tolerances of the engine, not with those of a dimension
// system. More are members of the values: see HXL3_ray_3d::distance_to_point.

#include <optional>

#include "values/pla_3d.h"

// Six doubles: a point, then a direction or normal of any length.
HXL3_ray_3d read_line(const double* line);
HXL3_pla_3d read_plane(const double* plane);

struct nearest_points {
  HXL3_vec_3d on_first;
  HXL3_vec_3d on_second;
};
// The closest points of two lines. Parallel lines are equally close everywhere: then the point of the first
// line counts. Lines are parallel when the sine of their angle is less than the given one.
nearest_points where_closest(const HXL3_ray_3d& first, const HXL3_ray_3d& second, double parallel = 1e-6);
inline double distance(const HXL3_ray_3d& a, const HXL3_ray_3d& b) {
  const auto [on_a, on_b] = where_closest(a, b);
  return distance(on_a, on_b);
}

// No value when the cosine between direction and normal is within the tolerance.
std::optional<HXL3_vec_3d> meeting_point(const HXL3_pla_3d& plane, const HXL3_ray_3d& line, double tolerance);
