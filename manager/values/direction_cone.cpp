/*
 * Finds unit vectors with given dot products with one or two axes. For two cones, the dot products
 * fix the part in the plane of the axes, and the unit length then fixes the part along their
 * normal up to its sign. The current direction decides that sign.
 */
#include "values/direction_cone.h"

#include <algorithm>

#include "foundation/thresholds.h"

namespace {

// The cone with the greatest measure. If several are equal up to rounding errors, the first of them.
const HXL3_direction_cone& first_greatest(std::span<const HXL3_direction_cone> cones, auto measure) {
  // The span must not be empty.
  const HXL3_direction_cone* greatest = &cones.front();
  for (const HXL3_direction_cone& each : cones)
    if (measure(each) > (1.0 + HXL3_negligible) * measure(*greatest)) greatest = &each;
  return *greatest;
}

}  // namespace

std::optional<HXL3_dir_3d> HXL3_intersect_cones(std::span<const HXL3_direction_cone> cones,
                                                const HXL3_dir_3d& now, bool is_other) {
  if (cones.size() < 2) return {};
  const auto [a, projection_a] =
      first_greatest(cones, [](const HXL3_direction_cone& each) { return length(each.axis); });
  const auto [b, projection_b] =
      first_greatest(cones, [&a](const HXL3_direction_cone& each) { return length(cross(a, each.axis)); });
  const HXL3_vec_3d normal = cross(a, b);
  const double size = dot(normal, normal);
  if (size <= HXL3_nearly_parallel * HXL3_nearly_parallel * dot(a, a) * dot(b, b)) return {};
  // With axes x and y and projections 0.6 and 0, this gives (0.6, 0, 0), and the height becomes
  // 0.8 on either side.
  const HXL3_vec_3d in_plane = (projection_a * cross(b, normal) + projection_b * cross(normal, a)) / size;
  const double squared_height = 1.0 - dot(in_plane, in_plane);
  if (squared_height < -HXL3_angular_resolution()) return {};
  const double height = std::sqrt(std::max(squared_height, 0.0) / size);
  // A `now` in the plane of the axes counts as in front, so rounding errors there don't flip the
  // result.
  const bool is_behind = dot(now, normal) < -HXL3_angular_resolution() * std::sqrt(size);
  return unit(in_plane + (is_behind != is_other ? -height : height) * normal);
}

std::optional<HXL3_dir_3d> HXL3_nearest_on_cone(const HXL3_direction_cone& cone, const HXL3_dir_3d& now) {
  HXL3_dir_3d axis;
  const double cosine = cone.projection / normalise(cone.axis, axis), squared_sine = 1.0 - cosine * cosine;
  if (squared_sine < -HXL3_angular_resolution()) return {};
  const HXL3_vec_3d across = now - dot(now, axis) * axis;
  // A `now` along the axis is equally close to the whole cone, so any perpendicular serves.
  const HXL3_dir_3d outward = HXL3_is_zero_angle(length(across)) ? any_perpendicular(axis) : unit(across);
  return unit(cosine * axis + std::sqrt(std::max(squared_sine, 0.0)) * outward);
}
