#include "values/direction_cone.h"

#include <algorithm>

#include "foundation/main_axes.h"
#include "foundation/thresholds.h"

std::optional<HXL3_dir_3d> HXL3_intersect_cones(std::span<const HXL3_direction_cone> cones,
                                                const HXL3_dir_3d& now, bool is_other) {
  if (cones.size() < 2) return {};
  const auto [a, projection_a] = *std::ranges::max_element(
      cones, {}, [](const HXL3_direction_cone& each) { return dot(each.axis, each.axis); });
  const auto normal_to_a = [&a](const HXL3_direction_cone& each) { return cross(a, each.axis); };
  const auto [b, projection_b] = *std::ranges::max_element(
      cones, {}, [&](const HXL3_direction_cone& each) { return dot(normal_to_a(each), normal_to_a(each)); });
  const HXL3_vec_3d normal = cross(a, b);
  const double size = dot(normal, normal);
  if (size <= HXL3_nearly_parallel * HXL3_nearly_parallel * dot(a, a) * dot(b, b)) return {};
  const HXL3_vec_3d in_plane = (projection_a * cross(b, normal) + projection_b * cross(normal, a)) / size;
  const double squared_height = 1.0 - dot(in_plane, in_plane);
  if (squared_height < -HXL3_angular_resolution()) return {};
  const double height = std::sqrt(std::max(squared_height, 0.0) / size);
  return unit(in_plane + ((dot(now, normal) < 0.0) != is_other ? -height : height) * normal);
}

std::optional<HXL3_dir_3d> HXL3_nearest_on_cone(const HXL3_direction_cone& cone, const HXL3_dir_3d& now) {
  HXL3_dir_3d axis;
  const double cosine = cone.projection / normalise(cone.axis, axis), squared_sine = 1.0 - cosine * cosine;
  if (squared_sine < -HXL3_angular_resolution()) return {};
  const HXL3_vec_3d across = now - dot(now, axis) * axis;
  const HXL3_dir_3d outward =
      HXL3_is_zero_angle(length(across)) ? HXL3_perpendicular_near_main_axis(axis) : unit(across);
  return unit(cosine * axis + std::sqrt(std::max(squared_sine, 0.0)) * outward);
}
