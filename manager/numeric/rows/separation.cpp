/*
 * Measures how far apart two points, lines or planes are, and in which direction. Planes and
 * crossing lines are handled first and give a signed distance along a normal; the other pairs give
 * a plain length.
 */
#include "numeric/rows/separation.h"

#include "numeric/geometry_eval_cache.h"
#include "values/ray_3d.h"

namespace {

HXL3_distance_end::extent extent_of(const HXL3_geometry& g) {
  if (g.is_plane()) return HXL3_distance_end::extent::plane;
  return g.has_axis() ? HXL3_distance_end::extent::line : HXL3_distance_end::extent::point;
}

bool cross_one_another(const HXL3_distance_end& a, const HXL3_distance_end& b) {
  // Nearly parallel lines don't count as crossing, as their cross product is too short to give a
  // direction.
  return a.is_line() && b.is_line() && !same_class(a.direction, b.direction) &&
         !HXL3_is_zero_angle(length(cross(a.direction, b.direction)));
}

}  // namespace

HXL3_distance_end::HXL3_distance_end(const HXL3_geometry_eval_cache& geometry)
    : point(geometry.point), direction(geometry.direction), kind(extent_of(geometry.geometry())) {}

HXL3_separation::HXL3_separation(const HXL3_distance_end& first, const HXL3_distance_end& second, int side)
    : at(second.point) {
  const HXL3_vec_3d offset = second.point - first.point;
  if (second.is_plane()) {
    apart = oriented(side > 0, second.direction);
    at = first.point;
    has_sides = true;
  } else if (first.is_plane()) {
    apart = oriented(side < 0, first.direction);
    has_sides = true;
  } else if (cross_one_another(first, second)) {
    apart = oriented(side > 0, unit(cross(first.direction, second.direction)));
    HXL3_vec_3d on_first;
    HXL3_ray_3d(first.point, first.direction)
        .closest_points(on_first, at, HXL3_ray_3d(second.point, second.direction));
    has_sides = true;
  }
  if (has_sides) {
    // The normal is perpendicular to the planes or lines concerned, so it makes no difference
    // which of their points the offset joins.
    distance = dot(offset, apart);
    return;
  }

  const HXL3_distance_end* line = first.is_line() ? &first : second.is_line() ? &second : nullptr;
  if (line == &second) at = first.point;
  // Beside a line only the part across it counts: an offset of (3, 4, 12) from a line along (0, 0,
  // 1) gives 5. Parallel lines are measured this way too.
  distance = normalise(line ? offset - dot(offset, line->direction) * line->direction : offset, apart);
  // Where they meet, any way leads apart; one that is in no special position is least likely to be barred.
  if (distance < HXL3_current_g3_globals().numeric_length_tolerance)
    apart = any_perpendicular(line ? line->direction : HXL3_dir_3d(0.6, 0.48, 0.64));
}
