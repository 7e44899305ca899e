/*
 * Works out which directions on different bodies must be parallel and, from angles between the
 * bodies, the few ways in which they can lie. find() merges the ends of zero-angle ties through
 * share(), then find_across() adds directions square to two known ones; both fill all_ and stop at
 * the first contradiction. any_way() goes on from there: it takes the tie with the fewest ways
 * from find_choice() and tries them on copies until accept() agrees. After a failure, all_ may be
 * left half merged.
 */
#include "linked/shared_directions.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "foundation/tolerance.h"

namespace {

constexpr double hardly = 1e-5;  // apart: so near, two directions may still be meant to be one
constexpr double clearly = 0.1;  // from here on, what follows from two is hardly less exact than they are

// On a body that has both.
bool are_square(const HXL3_shared_direction& a, const HXL3_shared_direction& b) {
  // The first body that has both decides, since the directions are parallel across bodies. False
  // also when no body has both.
  for (int body = 0; body < a.body_count(); ++body)
    if (a.on(body) && b.on(body)) return HXL3_lie_square(*a.on(body), *b.on(body));
  return false;
}

// The result points into the container, so it holds only until a direction is added or erased
// there.
auto* find_in(auto& directions, int body, const HXL3_dir_3d& along) {
  const auto found = std::ranges::find_if(directions, [&](const HXL3_shared_direction& each) {
    return each.on(body) && HXL3_lie_parallel(*each.on(body), along);
  });
  return found == directions.end() ? nullptr : &*found;
}

}  // namespace

// What is known first stays: a direction less than 1e-5 away is accepted but not stored, so
// repeated merging can't shift it bit by bit.
bool HXL3_shared_direction::add(int body, const HXL3_dir_3d& along) {
  if (const HXL3_dir_3d* known = on(body)) return HXL3_line_angle(*known, along) < hardly;
  if (body >= std::ssize(along_)) along_.resize(body + 1);
  along_[body] = along;
  return true;
}
bool HXL3_shared_direction::add(const HXL3_shared_direction& other) {
  for (int body = 0; body < other.body_count(); ++body)
    if (other.on(body) && !add(body, *other.on(body))) return false;
  return true;
}

// Ties with another angle, or none, are passed over here. The zero ones come first because
// find_across() combines what they share. Running this again changes nothing for ties whose ends
// are already in one direction.
bool HXL3_shared_directions::find(const std::vector<HXL3_certain_tie>& ties) {
  return std::ranges::all_of(ties,
                             [this](const HXL3_certain_tie& each) {
                               const auto& [first, second] = each.ends;
                               return !each.angle || !HXL3_is_zero_angle(*each.angle) ||
                                      share(first.on, first.along, second.on, second.along);
                             }) &&
         find_across();
}

// Either a new direction is made, or the one that knows one end takes in the other, or two are
// merged. With one on bodies 1 and 2 and another on 3 and 4, sharing between 2 and 3 leaves a
// single one on all four. The merged one is erased, so later numbers move down by one.
bool HXL3_shared_directions::share(int body1, const HXL3_dir_3d& along1, int body2,
                                   const HXL3_dir_3d& along2) {
  HXL3_shared_direction *first = find_in(all_, body1, along1), *second = find_in(all_, body2, along2);
  if (first && first == second) return true;
  has_changed_ = true;
  if (!first && !second) first = &all_.emplace_back();
  // Now first is the one that exists and second is null, which leaves nothing to merge below.
  if (!first) std::swap(first, second);
  if (!first->add(body1, along1) || !first->add(body2, along2)) return false;
  if (!second) return true;
  const HXL3_shared_direction joined = *second;
  if (!first->add(joined)) return false;
  all_.erase(all_.begin() + (second - all_.data()));
  return true;
}

// An end that isn't known yet gets a direction of its own, on that body alone.
std::size_t HXL3_shared_directions::number_of(const HXL3_certain_tie::end& end) {
  if (const HXL3_shared_direction* known = find_in(all_, end.on, end.along)) return known - all_.data();
  all_.emplace_back().add(end.on, end.along);
  return all_.size() - 1;
}

// The limits keep new directions from breeding ever more pairs. True therefore means that no
// contradiction was met, not that everything was found.
bool HXL3_shared_directions::find_across() {
  constexpr std::size_t most = 12;
  constexpr int most_looks = 3;  // each goes on from what the last one has found
  for (int look = 0; look < most_looks; ++look) {
    has_changed_ = false;
    // Merging can shorten all_ within these loops, so its size is checked again before each pair.
    // A pair that slips by as the numbers shift can come up in the next look.
    for (std::size_t i = 1; i < all_.size() && all_.size() < most; ++i)
      for (std::size_t k = 0; k < i && i < all_.size(); ++k)
        if (!share_across(i, k)) return false;
    if (!has_changed_) break;
  }
  return true;
}

// Two are at the same angle on each body, and there is only one that is square to both.
bool HXL3_shared_directions::share_across(std::size_t i, std::size_t k) {
  const HXL3_shared_direction &first = all_[i], &second = all_[k];  // until more is shared
  HXL3_shared_direction across;
  std::optional<double> angle;
  int on = 0;
  for (int body = 0; body < first.body_count(); ++body) {
    const HXL3_dir_3d *along = first.on(body), *other = second.on(body);
    if (!along || !other) continue;
    const double here = HXL3_line_angle(*along, *other);
    // The first body that has both sets the angle. If it is 1.0 radians there and 1.1 on another
    // body, the pairs can't both be parallel.
    if (std::abs(here - angle.value_or(here)) > hardly) return false;
    // The cross product of nearly parallel directions is short, and rounding would decide where it
    // points. That is no contradiction, so nothing is derived.
    if (here < clearly) return true;
    angle = here;
    on = body;
    across.add(body, unit(cross(*along, *other)));
  }
  if (!angle) return true;
  const HXL3_dir_3d here = *across.on(on);
  // One may be square to the first on one body and to the second on another. It still belongs
  // here, and can bring in bodies that lack either of the two.
  for (const HXL3_shared_direction& each : all_)
    if (are_square(each, first) && are_square(each, second) && !across.add(each)) return false;
  // From here on, share() may move or erase elements of all_, so first and second must no longer
  // be used.
  for (int body = 0; body < across.body_count(); ++body)
    if (across.on(body) && !share(on, here, body, *across.on(body))) return false;
  return true;
}

// Two different directions in common leave the bodies no turn about an axis to choose.
bool HXL3_shared_directions::share_two(int body1, int body2) const {
  return std::ranges::count_if(
             all_, [&](const HXL3_shared_direction& each) { return each.on(body1) && each.on(body2); }) > 1;
}

namespace {

// Square to each other: the first one, and that which the second has beside it.
std::array<HXL3_dir_3d, 3> frame_of(const HXL3_dir_3d& first, const HXL3_dir_3d& second) {
  // The two mustn't be nearly parallel, or there is almost nothing left for unit() to scale.
  // find_ways() checks this beforehand.
  const HXL3_dir_3d beside = unit(second - dot(second, first) * first);
  return {first, beside, unit(cross(first, beside))};
}

void add_new(std::vector<HXL3_dir_3d>& ways, const HXL3_dir_3d& way) {
  if (std::ranges::none_of(ways, [&way](const HXL3_dir_3d& each) { return HXL3_lie_parallel(each, way); }))
    ways.push_back(way);
}

// Where the second body has a direction of the first one, in each way to turn about the one that they share.
// None where the angle doesn't tell.
std::optional<std::vector<HXL3_dir_3d>> find_ways(const HXL3_certain_tie& turned,
                                                  const HXL3_shared_direction& about,
                                                  const HXL3_dir_3d& looked_for) {
  const auto& [a, b] = turned.ends;
  const HXL3_dir_3d *axis = about.on(a.on), *other_axis = about.on(b.on);
  if (!axis || !other_axis || HXL3_line_angle(*axis, a.along) < clearly ||
      HXL3_line_angle(*other_axis, b.along) < clearly)
    return {};
  const std::array<HXL3_dir_3d, 3> here = frame_of(*axis, a.along);
  const double along_a = dot(a.along, here[0]), across_a = dot(a.along, here[1]);
  std::vector<HXL3_dir_3d> ways;
  // An axis may point either way along its line, and an angle between lines fits either sign of
  // the cosine. That makes up to eight combinations with the two sides to turn to; add_new() drops
  // the parallel results.
  for (const HXL3_dir_3d& way_of_axis : {*other_axis, -*other_axis}) {
    const std::array<HXL3_dir_3d, 3> there = frame_of(way_of_axis, b.along);
    const double along_b = dot(b.along, there[0]), across_b = dot(b.along, there[1]);
    for (const double cosine : {std::cos(*turned.angle), -std::cos(*turned.angle)}) {
      // The cosine is along_a * along_b + across_a * across_b * ahead, where ahead is the cosine
      // of the turn about the axis. With both directions square to the axis and an angle of 60
      // degrees, ahead is 0.5 and aside is 0.866 to either side.
      const double ahead = (cosine - along_a * along_b) / (across_a * across_b);
      // This covers sizes of ahead from about 0.995 to 1.005, where a tiny error changes the turn
      // a lot or decides whether there is one.
      if (std::abs(1.0 - std::abs(ahead)) < 1.0 - std::cos(clearly)) return {};  // rounding decides
      if (std::abs(ahead) > 1.0) continue;
      for (const double aside : {std::sqrt(1.0 - ahead * ahead), -std::sqrt(1.0 - ahead * ahead)}) {
        const double x = dot(looked_for, here[1]), y = dot(looked_for, here[2]);
        add_new(ways, unit(dot(looked_for, here[0]) * there[0] + (x * ahead + y * aside) * there[1] +
                           (y * ahead - x * aside) * there[2]));
      }
    }
  }
  // An empty list isn't the same as none: no turn gives the angle, and any_way() then fails
  // without asking accept().
  return ways;
}

}  // namespace

// Bodies that share one direction can only turn about it. Then an angle leaves few ways to lie: where one has
// a direction of the other. That with the fewest.
std::optional<HXL3_shared_directions::choice> HXL3_shared_directions::find_choice(
    const std::vector<HXL3_certain_tie>& ties) const {
  std::optional<choice> best;
  for (const HXL3_certain_tie& each : ties) {
    const auto& [first, second] = each.ends;
    if (!each.angle || HXL3_is_zero_angle(*each.angle) || share_two(first.on, second.on)) continue;
    for (const HXL3_shared_direction& about : all_) {
      // One that others know, too, tells more.
      const auto other = std::ranges::find_if(all_, [&](const HXL3_shared_direction& known) {
        return &known != &about && known.on(first.on) && about.on(first.on);
      });
      const HXL3_dir_3d& along = other == all_.end() ? first.along : *other->on(first.on);
      const std::optional<std::vector<HXL3_dir_3d>> found = find_ways(each, about, along);
      // With equally few ways, the earlier find stays.
      if (!found || (best && found->size() >= best->size())) continue;
      best.emplace();
      for (const HXL3_dir_3d& there : *found) best->push_back({first.on, along, second.on, there});
    }
  }
  return best;
}

// A direction known on three bodies counts three times, so this grows when a body joins a known
// direction, which the size of all_ wouldn't show.
std::size_t HXL3_shared_directions::count_known() const {
  std::size_t count = 0;
  for (const HXL3_shared_direction& each : all_)
    for (int body = 0; body < each.body_count(); ++body) count += each.on(body) != nullptr;
  return count;
}

bool HXL3_shared_directions::any_way(const std::vector<HXL3_certain_tie>& ties, const acceptance& accept,
                                     std::size_t ways_before) const {
  constexpr std::size_t most_ways = 16;
  std::optional<choice> ways = find_choice(ties);
  // The product bounds the whole search: four choices of two ways each make 16, and a fifth is no
  // longer tried, but left to accept() as it is.
  if (!ways || ways_before * ways->size() > most_ways) return accept(*this);
  // The first accepted way ends the search, so those that turn the direction least are tried
  // first.
  std::ranges::sort(*ways, {}, [](const way& each) { return HXL3_line_angle(each.along, each.other_along); });
  return std::ranges::any_of(*ways, [&](const way& each) {
    HXL3_shared_directions turned = *this;
    if (!turned.share(each.first, each.along, each.second, each.other_along) || !turned.find(ties))
      return false;
    // What tells nothing new would be found again and again.
    const bool is_as_before = turned.all_.size() == all_.size() && turned.count_known() == count_known();
    // A choice with a single way doesn't raise the product, so only this comparison ends the
    // recursion there.
    return is_as_before ? accept(turned) : turned.any_way(ties, accept, ways_before * ways->size());
  });
}
