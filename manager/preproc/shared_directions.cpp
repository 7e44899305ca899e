/*
 * Gathers directions that bodies have in common from ties at zero angle, then derives more: two
 * directions known on the same bodies give a third that is square to both. Each shared direction
 * keeps one entry per body, sorted by body. A false result from the search means that what is
 * known contradicts itself; it ends the search at once, and what was added so far stays.
 */
#include "preproc/shared_directions.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "foundation/thresholds.h"
#include "foundation/tolerance.h"

namespace {

constexpr double hardly = 1e-5;  // apart: so near, two directions may still be meant to be one

// On a body that has both.
bool are_square(const HXL3_shared_direction& a, const HXL3_shared_direction& b) {
  // The first body that has both decides; without one the answer is false.
  for (const auto& [body, along] : a.places())
    if (const HXL3_dir_3d* other = b.on(body)) return HXL3_lie_square(along, *other);
  return false;
}

auto* find_in(auto& directions, int body, const HXL3_dir_3d& along) {
  const auto found = std::ranges::find_if(directions, [&](const HXL3_shared_direction& each) {
    return each.on(body) && HXL3_lie_parallel(*each.on(body), along);
  });
  return found == directions.end() ? nullptr : &*found;
}

}  // namespace

int HXL3_shared_direction::find(int body) const {
  const auto found = std::ranges::lower_bound(places_, body, {}, &place::body);
  return found != places_.end() && found->body == body ? static_cast<int>(found - places_.begin()) : -1;
}
// Keeps the direction a body already has, so small deviations don't add up: 4e-6 apart passes,
// 2e-5 is a contradiction.
bool HXL3_shared_direction::add(int body, HXL3_dir_3d along) {
  if (const HXL3_dir_3d* known = on(body)) return HXL3_line_angle(*known, along) < hardly;
  places_.insert(std::ranges::upper_bound(places_, body, {}, &place::body), {body, along});
  return true;
}
bool HXL3_shared_direction::add(const HXL3_shared_direction& other) {
  return std::ranges::all_of(other.places_, [this](const place& each) { return add(each.body, each.along); });
}

bool HXL3_shared_directions::find(const std::vector<HXL3_certain_tie>& ties) {
  return std::ranges::all_of(ties,
                             [this](const HXL3_certain_tie& each) {
                               const auto& [first, second] = each.ends;
                               // Ties without an angle, or at another one than zero, share no
                               // direction and pass.
                               return !each.angle || !HXL3_is_zero_angle(*each.angle) ||
                                      share(first.on, first.along, second.on, second.along);
                             }) &&
         find_across();
}

bool HXL3_shared_directions::share(int body1, const HXL3_dir_3d& along1, int body2,
                                   const HXL3_dir_3d& along2) {
  HXL3_shared_direction *first = find_in(all_, body1, along1), *second = find_in(all_, body2, along2);
  if (first && first == second) return true;
  has_changed_ = true;
  // Grows the list only when neither was found, so no pointer that is still in use is left
  // dangling.
  if (!first && !second) first = &all_.emplace_back();
  if (!first) std::swap(first, second);
  if (!first->add(body1, along1) || !first->add(body2, along2)) return false;
  if (!second) return true;
  const HXL3_shared_direction joined = *second;
  if (!first->add(joined)) return false;
  // Later entries move down by one, so numbers from number_of and references into all_ may not
  // outlast a merge.
  all_.erase(all_.begin() + (second - all_.data()));
  return true;
}

std::size_t HXL3_shared_directions::number_of(const HXL3_certain_tie::end& end) {
  if (const HXL3_shared_direction* known = find_in(all_, end.on, end.along)) return known - all_.data();
  all_.emplace_back().add(end.on, end.along);
  return all_.size() - 1;
}

bool HXL3_shared_directions::find_across() {
  constexpr int most_looks = 3;  // each goes on from what the last one has found
  for (int look = 0; look < most_looks; ++look) {
    has_changed_ = false;
    // Bounds are tested anew each time, as share_across may merge entries and shorten the list.
    // Once there are HXL3_few entries, no further i is begun.
    for (std::size_t i = 1; i < all_.size() && all_.size() < HXL3_few; ++i)
      for (std::size_t k = 0; k < i && i < all_.size(); ++k)
        if (!share_across(i, k)) return false;
    if (!has_changed_) break;
  }
  return true;
}

// Two are at the same angle on each body, and there is only one that is square to both.
bool HXL3_shared_directions::share_across(std::size_t i, std::size_t k) {
  const HXL3_shared_direction &first = all_[i], &second = all_[k];  // until more is shared
  std::optional<double> angle;
  std::vector<int> bodies;
  for (const auto& [body, along] : first.places()) {
    const HXL3_dir_3d* other = second.on(body);
    if (!other) continue;
    const double here = HXL3_line_angle(along, *other);
    // Angles of 0.5 on one body and 0.50002 on the next are 2e-5 apart, too much for one pair of
    // directions.
    if (std::abs(here - angle.value_or(here)) > hardly) return false;
    // Nearly parallel directions have no reliable normal.
    if (here < HXL3_slight) return true;
    angle = here;
    bodies.push_back(body);
  }
  if (!angle) return true;
  std::vector<const HXL3_shared_direction*> known;
  for (const HXL3_shared_direction& each : all_)
    if (are_square(each, first) && are_square(each, second)) known.push_back(&each);
  const auto is_on = [&known](int body) { return known.front()->on(body) != nullptr; };
  if (known.size() == 1 && std::ranges::all_of(bodies, is_on)) return true;
  HXL3_shared_direction across;
  for (const int body : bodies) across.add(body, unit(cross(*first.on(body), *second.on(body))));
  // A copy, since adding the known ones may move the entries of across.
  const HXL3_dir_3d here = *across.on(bodies.back());
  if (!std::ranges::all_of(known, [&across](const auto* each) { return across.add(*each); })) return false;
  // From here on first, second and known may dangle, as share alters all_; across is separate and
  // stays whole.
  return std::ranges::all_of(
      across.places(), [&](const auto& each) { return share(bodies.back(), here, each.body, each.along); });
}
