/*
 * Proposes how two bodies in a search can be separated: by a turn that lays something endless
 * along the tube or cone around it, or by shifts past each other. ways_past() calls see_cells()
 * first, then measures each direction with extent() and returns directions to try in order.
 */
#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "foundation/globals.h"
#include "values/place_search.h"

using moving_place = HXL3_moving_place;

// How the two of a search get out of each other.

std::optional<HXL3_endless_cone::turn> HXL3_place_search::turn_for_way_out(const HXL3_asked_sides& sides) {
  for (const int end : {0, 1}) {
    const moving_place &tube = place_of(end), &other = place_of(1 - end);
    if (sides[end] >= 0 || !tube.is_tube() || other.slide_count() != 1) continue;
    // What is endless runs along the tube that it lies in.
    const HXL3_vec_3d along = tube.slide(0), now = other.slide(0);
    // Of the two senses of the tube the nearer one is taken, so the turn is at most 90 degrees:
    // 120 degrees between them become 60 the other way round.
    const HXL3_vec_3d normal = cross(now, dot(now, along) < 0.0 ? -along : along);
    const double sine = length(normal);
    if (sine < HXL3_angular_resolution()) continue;
    const HXL3_dir_3d axis = unit(normal);
    // The axis is meant for a turn of the second one. If that is the tube, the first one's turn is
    // reversed, as for a cone below.
    return HXL3_endless_cone::turn{end == 0 ? axis : -axis, std::atan2(sine, std::abs(dot(now, along)))};
  }
  if (cone_end_ < 0) return std::nullopt;
  see();
  std::optional<HXL3_endless_cone::turn> turn =
      cone_->turn_for_way_out(place_of(1 - cone_end_), sides[cone_end_], sides[1 - cone_end_]);
  if (turn && cone_end_ == 1) turn->axis = -turn->axis;
  return turn;
}

// How far it reaches, from the origin.
double HXL3_place_search::extent(int end, const HXL3_dir_3d& direction) const {
  if (place_of(end).is_cone()) return HXL3_endless_cone(place_of(end)).extent(direction);
  double farthest = -std::numeric_limits<double>::infinity();
  for (const cell& each : ends_[end].cells)
    farthest = std::max(farthest, dot(each.now, direction) + reach_against(-direction, each).length);
  return farthest;
}

HXL3_vec_3d HXL3_place_search::middle_of(int end) const {
  HXL3_vec_3d sum;
  for (const cell& each : ends_[end].cells) sum += each.now;
  return sum / static_cast<double>(ends_[end].cells.size());
}

std::vector<HXL3_dir_3d> HXL3_place_search::ways_past(double apart) {
  constexpr std::size_t most = 3;
  see_cells();
  std::vector<std::pair<double, HXL3_dir_3d>> ways;
  const auto offer = [&](const HXL3_vec_3d& direction) {
    const HXL3_vec_3d seen = free_->across(direction);
    if (length(seen) < 0.1 * length(direction)) return;
    const HXL3_dir_3d way = unit(seen);
    // How far the second one has to go: if the first reaches 2 along the way, the second 1 against
    // it, and 0.5 shall be between them, that is 3.5.
    ways.emplace_back(apart + extent(0, way) + extent(1, -way), way);
  };
  if (cone_) {
    for (const HXL3_vec_3d& way : cone_->ways_out(place_of(1 - cone_end_), *free_))
      offer(cone_end_ == 0 ? way : -way);
  } else {
    for (int x = -1; x <= 1; ++x)
      for (int y = -1; y <= 1; ++y)
        for (int z = -1; z <= 1; ++z) offer({double(x), double(y), double(z)});
  }
  const auto length_of = [](const auto& way) { return way.first; };
  std::ranges::sort(ways, {}, length_of);
  // One of them may also fit into the middle of the other one.
  std::vector<HXL3_dir_3d> best;
  if (!cone_)
    if (const HXL3_vec_3d way = middle_of(0) - middle_of(1); length(way) > 0.0)
      best = {unit(way), -unit(way)};
  // The limit of five includes the two ways through the middles, which leaves room for the three
  // shortest. For a cone there is no limit.
  for (const auto& [length, way] : ways)
    if (cone_ || best.size() < most + 2) best.push_back(way);
  return best;
}
