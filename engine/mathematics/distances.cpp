/*
 * Turns the host's arrays of six doubles into lines and planes with unit directions, and finds
 * closest and meeting points on them. The formulas use sines and cosines directly, so they hold
 * only for unit directions.
 */
#include "engine/mathematics/distances.h"

#include <cmath>

#include "engine/mathematics/vectors.h"

HXL3_ray_3d read_line(const double* line) { return {read_vector(line), unit(read_vector(line + 3))}; }
HXL3_pla_3d read_plane(const double* plane) { return {read_vector(plane), unit(read_vector(plane + 3))}; }

nearest_points where_closest(const HXL3_ray_3d& first, const HXL3_ray_3d& second, double parallel) {
  HXL3_dir_3d normal;
  const double sine = unit_normal(first.direction, second.direction, normal);
  if (sine < parallel) return {first.point, second.project(first.point)};
  const HXL3_vec_3d offset = second.point - first.point;
  // Example: the x axis and a line along y through (3, -2, 5) have the normal z and sine 1. The
  // factors are 3 and 2, giving (3, 0, 0) and (3, 0, 5).
  return {first.point + dot(cross(offset, second.direction), normal) / sine * first.direction,
          second.point + dot(cross(offset, first.direction), normal) / sine * second.direction};
}

std::optional<HXL3_vec_3d> meeting_point(const HXL3_pla_3d& plane, const HXL3_ray_3d& line,
                                         double tolerance) {
  const double cosine = dot(plane.normal, line.direction);
  if (std::abs(cosine) <= tolerance) return std::nullopt;
  return line.point + dot(plane.point - line.point, plane.normal) / cosine * line.direction;
}
