/*
 * Finds ways to bring two intersecting shapes apart. separating_rotation first tries to turn an
 * infinite shape parallel to a tube that it has to lie in, and otherwise leaves the question to
 * the cone, if there is one. separation_directions gathers candidate directions, measures with
 * support_distance how long a translation along each would be, and lists them with the shortest
 * first, after the two between the centroids where there is no cone.
 */
#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "foundation/globals.h"
#include "values/closest_pair_search.h"

// Rotations and directions that separate the intersecting shapes of a search.

using moving_shape = HXL3_moving_shape;

std::optional<HXL3_infinite_cone::rotation> HXL3_closest_pair_search::separating_rotation(
    const HXL3_required_sides& sides) {
  for (const int end : {0, 1}) {
    const moving_shape &tube = shape_of(end), &other = shape_of(1 - end);
    if (sides[end] >= 0 || !tube.is_tube() || other.extrusion_count() != 1) continue;
    // An infinite shape inside a tube is parallel to it.
    const HXL3_vec_3d along = tube.extrusion(0), now = other.extrusion(0);
    // An extrusion counts the same both ways, so the tube's is flipped where the two point apart.
    // Directions that are 170 degrees apart thus give a turn of 10 degrees.
    const HXL3_vec_3d normal = cross(now, dot(now, along) < 0.0 ? -along : along);
    const double sine = length(normal);
    if (sine < HXL3_angular_resolution()) continue;
    const HXL3_dir_3d axis = unit(normal);
    // The axis turns the other shape towards the tube. The answer is given as a turn of shape 1
    // against shape 0, so the axis is reversed where shape 0 is the one to turn; the cone's answer
    // is reversed below for the same reason.
    return HXL3_infinite_cone::rotation{end == 0 ? axis : -axis, std::atan2(sine, std::abs(dot(now, along)))};
  }
  if (cone_end_ < 0) return std::nullopt;
  update_directions();
  std::optional<HXL3_infinite_cone::rotation> found =
      cone_->separating_rotation(shape_of(1 - cone_end_), sides[cone_end_], sides[1 - cone_end_]);
  if (found && cone_end_ == 1) found->axis = -found->axis;
  return found;
}

// From the origin.
double HXL3_closest_pair_search::support_distance(int end, const HXL3_dir_3d& direction) const {
  if (shape_of(end).is_cone()) return HXL3_infinite_cone(shape_of(end)).support_distance(direction);
  double farthest = -std::numeric_limits<double>::infinity();
  for (const cell& each : ends_[end].cells)
    farthest = std::max(farthest, dot(each.position, direction) + support_against(-direction, each).distance);
  return farthest;
}

// The plain mean of the positions: a cell counts the same whatever its size. There must be at
// least one.
HXL3_vec_3d HXL3_closest_pair_search::centroid_of(int end) const {
  HXL3_vec_3d sum;
  for (const cell& each : ends_[end].cells) sum += each.position;
  return sum / static_cast<double>(ends_[end].cells.size());
}

std::vector<HXL3_dir_3d> HXL3_closest_pair_search::separation_directions(double distance) {
  constexpr std::size_t most = 3;  // beside those between the centroids
  // Has to come first, since support_distance and centroid_of read the cells.
  update_cells();
  std::vector<std::pair<double, HXL3_dir_3d>> candidates;  // with the length of the translation
  const auto add = [&](const HXL3_vec_3d& direction) {
    const HXL3_vec_3d part = free_->perpendicular_part(direction);
    if (length(part) < 0.1 * length(direction)) return;
    // With a distance of 0.5, shape 0 reaching to 3 along the direction and shape 1 beginning at
    // 1, the length is 0.5 + 3 - 1 = 2.5, which makes shape 1 begin at 3.5.
    const HXL3_dir_3d along = unit(part);
    candidates.emplace_back(distance + support_distance(0, along) + support_distance(1, -along), along);
  };
  if (cone_) {
    for (const HXL3_vec_3d& each : cone_->separation_directions(shape_of(1 - cone_end_), *free_))
      add(cone_end_ == 0 ? each : -each);
  } else {
    for (int x = -1; x <= 1; ++x)
      for (int y = -1; y <= 1; ++y)
        for (int z = -1; z <= 1; ++z) add({double(x), double(y), double(z)});
  }
  const auto length_of = [](const auto& candidate) { return candidate.first; };
  std::ranges::sort(candidates, {}, length_of);
  // A shape may also fit into the middle of the other one, as into a ring.
  std::vector<HXL3_dir_3d> best;
  if (!cone_)
    if (const HXL3_vec_3d offset = centroid_of(0) - centroid_of(1); length(offset) > 0.0)
      best = {unit(offset), -unit(offset)};
  // With a cone all candidates are kept. Otherwise the list ends at five: three beside the
  // centroid pair, or five where the centroids coincide and give no pair.
  for (const auto& [length, direction] : candidates)
    if (cone_ || best.size() < most + 2) best.push_back(direction);
  return best;
}
