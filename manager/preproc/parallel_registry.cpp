/*
 * Gathers directions that must be parallel into classes, with one direction for each body, and
 * derives further ones. Relations with a zero angle go into known_, which read_classes() turns
 * into all_; share_perpendicular() adds the common perpendiculars of pairs to known_, and the
 * classes are read again until nothing new comes. A contradiction clears is_feasible_, which
 * nothing here sets back.
 */
#include "preproc/parallel_registry.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>

#include "foundation/thresholds.h"
#include "foundation/tolerance.h"

namespace {

constexpr double nearly_parallel = 1e-5;  // radians: as drawn, such directions may be meant to be one

// On a body that has both.
bool are_perpendicular(const HXL3_parallel_class& a, const HXL3_parallel_class& b) {
  for (const auto& [body, along] : a.places())
    if (const HXL3_dir_3d* other = b.on(body)) return HXL3_are_perpendicular(along, *other);
  return false;
}

}  // namespace

int HXL3_parallel_class::find(int body) const {
  const auto found = std::ranges::lower_bound(places_, body, {}, &place::body);
  return found != places_.end() && found->body == body ? static_cast<int>(found - places_.begin()) : -1;
}
bool HXL3_parallel_class::add(int body, const HXL3_dir_3d& along) {
  // The direction that came first is kept. A second one on the same body is only compared with it,
  // so 2e-5 radians between them give false.
  if (const HXL3_dir_3d* known = on(body)) return HXL3_line_angle(*known, along) < nearly_parallel;
  places_.insert(std::ranges::upper_bound(places_, body, {}, &place::body), {body, along});
  return true;
}

bool HXL3_parallel_registry::find(const std::vector<HXL3_feature_relation>& relations) {
  std::size_t found = 0;
  for (const HXL3_feature_relation& each : relations)
    if (each.angle && HXL3_is_zero_angle(*each.angle))
      found += known_.add({each.ends[0], each.ends[1], false});
  // Perpendiculars lead to further ones, in skew directions without end.
  for (std::size_t round = 0; found > 0 && is_feasible_; ++round) {
    read_classes();
    found = 0;
    // In round HXL3_few the classes are still read, but no pairs are tried, so found stays 0 and
    // the loop ends.
    for (std::size_t i = 1; i < all_.size() && round < HXL3_few; ++i)
      for (std::size_t k = 0; k < i && all_.size() + found < HXL3_few; ++k)
        found += share_perpendicular(all_[i], all_[k]);
  }
  return is_feasible_;
}

void HXL3_parallel_registry::read_classes() {
  all_.clear();
  for (const auto& each : known_.find_parallel()) {
    HXL3_parallel_class& next = all_.emplace_back();
    for (const HXL3_feature* place : each) is_feasible_ &= next.add(place->body, place->along);
  }
}

std::size_t HXL3_parallel_registry::number_of(const HXL3_feature& end) {
  const auto has_direction = [&end](const HXL3_parallel_class& each) {
    const HXL3_dir_3d* const own = each.on(end.body);
    return own && HXL3_are_parallel(*own, end.along);
  };
  const auto known = std::ranges::find_if(all_, has_direction);
  // The number is taken before the class is appended, because emplace_back() may move the vector
  // and invalidate the iterator.
  const std::size_t number = known - all_.begin();
  if (known == all_.end()) all_.emplace_back().add(end.body, end.along);
  return number;
}

// The angle between both directions is the same on each body that has them. True when a body has a new
// direction.
bool HXL3_parallel_registry::share_perpendicular(const HXL3_parallel_class& first,
                                                 const HXL3_parallel_class& second) {
  std::optional<double> angle;
  std::vector<HXL3_parallel_class::place> perpendicular;
  for (const auto& [body, along] : first.places()) {
    const HXL3_dir_3d* other = second.on(body);
    if (!other) continue;
    const double here = HXL3_line_angle(along, *other);
    if (std::abs(here - angle.value_or(here)) > nearly_parallel) is_feasible_ = false;
    // Parallel directions have no single perpendicular, and their cross product couldn't be made a
    // unit vector.
    if (here < HXL3_small_fraction) return false;
    angle = here;
    perpendicular.push_back({body, unit(cross(along, *other))});
  }
  if (!angle) return false;
  for (const HXL3_parallel_class& each : all_)
    if (are_perpendicular(each, first) && are_perpendicular(each, second)) {
      // Bodies that already have this direction are dropped, and one place of its class stands for
      // them. So the remaining bodies join that class.
      std::erase_if(perpendicular, [&each](const auto& there) { return each.on(there.body) != nullptr; });
      perpendicular.push_back(each.places().front());
    }
  const auto feature_of = [](const HXL3_parallel_class::place& at) {
    return HXL3_feature{at.body, HXL3_feature::shape::plane, {}, at.along};
  };
  bool is_new = false;
  // An angle means at least one entry, and each removal above is followed by an addition, so there
  // is a front. A single entry adds nothing.
  for (const HXL3_parallel_class::place& each : std::span(perpendicular).subspan(1))
    is_new |= known_.add({feature_of(perpendicular.front()), feature_of(each), false});
  return is_new;
}
