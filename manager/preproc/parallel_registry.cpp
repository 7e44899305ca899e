#include "preproc/parallel_registry.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>

#include "foundation/thresholds.h"
#include "foundation/tolerance.h"

namespace {

constexpr double hardly = 1e-5;  // apart: so near, two directions may still be meant to be one

// On a body that has both.
bool are_square(const HXL3_parallel_class& a, const HXL3_parallel_class& b) {
  for (const auto& [body, along] : a.places())
    if (const HXL3_dir_3d* other = b.on(body)) return HXL3_lie_square(along, *other);
  return false;
}

auto* find_in(auto& directions, int body, const HXL3_dir_3d& along) {
  const auto found = std::ranges::find_if(directions, [&](const HXL3_parallel_class& each) {
    return each.on(body) && HXL3_lie_parallel(*each.on(body), along);
  });
  return found == directions.end() ? nullptr : &*found;
}

}  // namespace

int HXL3_parallel_class::find(int body) const {
  const auto found = std::ranges::lower_bound(places_, body, {}, &place::body);
  return found != places_.end() && found->body == body ? static_cast<int>(found - places_.begin()) : -1;
}
bool HXL3_parallel_class::add(int body, const HXL3_dir_3d& along) {
  if (const HXL3_dir_3d* known = on(body)) return HXL3_line_angle(*known, along) < hardly;
  places_.insert(std::ranges::upper_bound(places_, body, {}, &place::body), {body, along});
  return true;
}

bool HXL3_parallel_registry::find(const std::vector<HXL3_certain_tie>& ties) {
  constexpr int most_looks = 4;  // each goes on from what the last one has found
  std::size_t found = 0;
  for (const HXL3_certain_tie& each : ties)
    if (each.angle && HXL3_is_zero_angle(*each.angle))
      found += known_.add({each.ends[0], each.ends[1], false});
  for (int look = 0; found > 0 && can_be_; ++look) {
    read();
    found = 0;
    for (std::size_t i = 1; i < all_.size() && look < most_looks; ++i)
      for (std::size_t k = 0; k < i && all_.size() + found < HXL3_few; ++k) found += share_across(i, k);
  }
  return can_be_;
}

// It can't be where a body would have two of them that aren't one.
void HXL3_parallel_registry::read() {
  all_.clear();
  for (const auto& each : known_.find_parallel()) {
    HXL3_parallel_class& next = all_.emplace_back();
    for (const HXL3_certain_tie::end* place : each) can_be_ &= next.add(place->on, place->along);
  }
}

std::size_t HXL3_parallel_registry::number_of(const HXL3_certain_tie::end& end) {
  if (const HXL3_parallel_class* known = find_in(all_, end.on, end.along)) return known - all_.data();
  all_.emplace_back().add(end.on, end.along);
  return all_.size() - 1;
}

// Two are at the same angle on each body, and there is only one that is square to both. True when somebody
// has it who wasn't known to.
bool HXL3_parallel_registry::share_across(std::size_t i, std::size_t k) {
  const HXL3_parallel_class &first = all_[i], &second = all_[k];
  std::optional<double> angle;
  std::vector<HXL3_parallel_class::place> across;
  for (const auto& [body, along] : first.places()) {
    const HXL3_dir_3d* other = second.on(body);
    if (!other) continue;
    const double here = HXL3_line_angle(along, *other);
    if (std::abs(here - angle.value_or(here)) > hardly) can_be_ = false;
    if (here < HXL3_slight) return false;
    angle = here;
    across.push_back({body, unit(cross(along, *other))});
  }
  if (!angle) return false;
  for (const HXL3_parallel_class& each : all_)
    if (are_square(each, first) && are_square(each, second)) {
      std::erase_if(across, [&each](const auto& there) { return each.on(there.body) != nullptr; });
      across.push_back(each.places().front());
    }
  const auto end_of = [](const HXL3_parallel_class::place& at) {
    return HXL3_certain_tie::end{at.body, HXL3_certain_tie::shape::plane, {}, at.along};
  };
  bool is_new = false;
  for (const HXL3_parallel_class::place& each : std::span(across).subspan(1))
    is_new |= known_.add({end_of(across.front()), end_of(each), false});
  return is_new;
}
