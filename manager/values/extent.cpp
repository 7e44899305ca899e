/*
 * Measures how large a value is by three radii, and tells from two such measures how deep one can
 * lie in the other. A cone is answered at once; a round value needs two evaluated places, other
 * values with parameters are sampled, and the rest start from zero. Only then do the slides make
 * radii infinite, and the value's own radius is added to all three.
 */
#include "values/extent.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <vector>

namespace {

using piece = HXL3_moving_place::piece;

// Some of its places, as seen along the direction in which it is endless.
std::vector<HXL3_vec_3d> find_samples(const HXL3_moving_place& value) {
  constexpr int steps = 8;
  const HXL3_free_directions free(value, value);
  // Stands in for a parameter that the value lacks: its loop then runs once, with part 0.
  const std::vector<piece> single{{0.0, 0.0, false}};
  std::vector<HXL3_vec_3d> samples;
  for (const piece& u : value.count() > 0 ? value.pieces_of(0) : single)
    for (const piece& v : value.count() > 1 ? value.pieces_of(1) : single)
      for (int i = 0; i <= (value.count() > 0 ? steps : 0); ++i)
        for (int k = 0; k <= (value.count() > 1 ? steps : 0); ++k) {
          const double part_u = static_cast<double>(i) / steps, part_v = static_cast<double>(k) / steps;
          const HXL3_moving_place::parameters at{std::lerp(u.low, u.high, part_u),
                                                 std::lerp(v.low, v.high, part_v)};
          samples.push_back(free.across(value.evaluate(at).point));
        }
  return samples;
}

// By three places that are far from each other: a ball reaches from the first to the second, and a tube over
// the least height of their triangle.
HXL3_extent find_least_extent(const std::vector<HXL3_vec_3d>& places) {
  const auto farthest = [&places](auto how_far) { return *std::ranges::max_element(places, {}, how_far); };
  // The places (0,0), (4,0), (0,3) give a = (4,0), b = (0,3) and c = (0,0). Twice the area is 12
  // and the longest side 5, so the tube gets 1.2 and the ball 2.5.
  const HXL3_vec_3d a = farthest([&](const HXL3_vec_3d& p) { return distance(p, places.front()); });
  const HXL3_vec_3d b = farthest([&](const HXL3_vec_3d& p) { return distance(p, a); });
  const auto twice_area = [&](const HXL3_vec_3d& p) { return length(cross(b - a, p - a)); };
  const HXL3_vec_3d c = farthest(twice_area);
  const double longest = std::max({distance(a, b), distance(b, c), distance(c, a)});
  return {0.0, longest > 0.0 ? 0.5 * twice_area(c) / longest : 0.0, 0.5 * longest};
}

}  // namespace

HXL3_extent HXL3_find_extent(const HXL3_moving_place& value) {
  constexpr double endless = std::numeric_limits<double>::infinity();
  if (value.is_cone()) return {0.0, endless, endless};
  HXL3_extent found;
  if (value.is_round()) {
    const auto reach = [&value](double angle) {
      return distance(value.evaluate({angle, 0.0}).point, value.centre());
    };
    const auto [least, most] = std::minmax({reach(0.0), reach(0.5 * std::numbers::pi)});
    found = {0.0, least, most};
  } else if (value.count() > 0) {
    found = find_least_extent(find_samples(value));
    // The samples were flattened across the slide, so their ball bounds the tube. This has to be
    // copied before the ball becomes infinite.
    if (value.slide_count() > 0) found.tube = found.ball;
  }
  if (value.slide_count() > 0) found.ball = endless;
  if (value.slide_count() > 1) found.tube = endless;
  return {found.ball_in_it + value.radius(), found.tube + value.radius(), found.ball + value.radius()};
}

double HXL3_most_depth(const HXL3_extent& round, const HXL3_extent& other) {
  double depth = round.ball_in_it - other.ball_in_it;
  // An infinite radius of the round one sets no limit, and infinity minus infinity would be no
  // number. Where only the other one is infinite, the depth becomes minus infinity.
  if (std::isfinite(round.tube)) depth = std::min(depth, round.tube - other.tube);
  if (std::isfinite(round.ball)) depth = std::min(depth, round.ball - other.ball);
  return depth;
}
