/*
 * Finds a unit direction from its dot products with known vectors. Two vectors leave two
 * solutions, mirrored in their plane, and one vector leaves a cone of them, from which the nearest
 * to the present direction is taken.
 */
#include "values/leaning_direction.h"

#include <algorithm>

#include "foundation/thresholds.h"

std::optional<HXL3_dir_3d> HXL3_find_leaning_direction(std::span<const HXL3_told_reach> leans,
                                                       const HXL3_dir_3d& now, bool is_other) {
  if (leans.size() < 2) return {};
  const auto [a, reach_a] = *std::ranges::max_element(
      leans, {}, [](const HXL3_told_reach& each) { return dot(each.along, each.along); });
  const auto crossing = [&a](const HXL3_told_reach& each) { return cross(a, each.along); };
  const auto [b, reach_b] = *std::ranges::max_element(
      leans, {}, [&](const HXL3_told_reach& each) { return dot(crossing(each), crossing(each)); });
  const HXL3_vec_3d normal = cross(a, b);
  const double size = dot(normal, normal);
  if (size <= HXL3_hardly_crossing * HXL3_hardly_crossing * dot(a, a) * dot(b, b)) return {};
  // The part in the plane of a and b, which has the given reach along both. With a = x, reach 0.6,
  // and b = y, reach 0, it is (0.6, 0, 0). That leaves 0.64 for the square of the rest, so the
  // result is (0.6, 0, 0.8) or (0.6, 0, -0.8).
  const HXL3_vec_3d between = (reach_a * cross(b, normal) + reach_b * cross(normal, a)) / size;
  const double left = 1.0 - dot(between, between);  // for the way out of their plane
  if (left < -HXL3_angular_resolution()) return {};
  const double height = std::sqrt(std::max(left, 0.0) / size);
  return unit(between + ((dot(now, normal) < 0.0) != is_other ? -height : height) * normal);
}

std::optional<HXL3_dir_3d> HXL3_nearest_leaning_direction(const HXL3_told_reach& lean,
                                                          const HXL3_dir_3d& now) {
  HXL3_dir_3d along;
  const double cosine = lean.reach / normalise(lean.along, along), left = 1.0 - cosine * cosine;
  if (left < -HXL3_angular_resolution()) return {};
  // Where `now` runs along the vector, no side is nearer, so some perpendicular is used.
  const HXL3_dir_3d aside = unit_or(now - dot(now, along) * along, any_perpendicular(along));
  return unit(cosine * along + std::sqrt(std::max(left, 0.0)) * aside);
}
