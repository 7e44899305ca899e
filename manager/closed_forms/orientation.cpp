#include "closed_forms/orientation.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <ranges>

#include "foundation/thresholds.h"
#include "nodes/body_axes.h"

namespace {

bool are_axes_crossing(const HXL3_cone_condition& a, const HXL3_cone_condition& b, double least_sine) {
  return length(cross(unit(a.cone.axis), unit(b.cone.axis))) > least_sine;
}

}  // namespace

void HXL3_orientation::add(const HXL3_direction_pair& pair) {
  is_determined_ = is_determined_ || direction_count_ < 2 ||
                   (!pairs_.empty() && length(cross(pair.to, pairs_.front().to)) > HXL3_nearly_parallel);
  pairs_.push_back(pair);
  rotation_.reset();
}

// Parallel directions, such as those of an axis and of a plane across it, determine the rotation no further
// than one of them does. Then the body turns over about one of its own axes.
HXL3_rotation HXL3_orientation::find_rotation(std::span<const HXL3_direction_pair> pairs) const {
  const auto is_parallel_to_first = [&pairs](const HXL3_direction_pair& each) {
    return parallel(each.from, pairs.front().from);
  };
  return !pairs.empty() && std::ranges::all_of(pairs, is_parallel_to_first)
             ? HXL3_shortest_rotation(body_, pairs.front().from, pairs.front().to)
             : HXL3_find_rotation(pairs);
}

bool HXL3_orientation::choose_senses() {
  const std::span<HXL3_direction_pair> pairs = pairs_;
  const auto satisfies_first = [&](std::size_t count) {
    rotation_ = find_rotation(pairs.first(count));
    return std::ranges::all_of(pairs.first(count), [this](const HXL3_direction_pair& each) {
      return equal(HXL3_rotate_direction(*rotation_, each.from), each.to);
    });
  };
  if (pairs.size() < 2 || satisfies_first(pairs.size())) return true;
  std::ranges::stable_sort(pairs, std::greater(), [](const HXL3_direction_pair& each) {
    const double cosine = each.may_be_opposite ? dot(each.from, each.to) : 2.0;
    return std::round(cosine / HXL3_negligible);  // equal unless they clearly differ
  });
  for (std::size_t i = 1; i < pairs.size(); ++i)
    if (pairs[i].may_be_opposite && !satisfies_first(i + 1)) pairs[i].to = -pairs[i].to;
  return satisfies_first(pairs.size());
}

bool HXL3_orientation::makes_parallel(const HXL3_dir_3d& own, const HXL3_dir_3d& known) const {
  return std::ranges::any_of(pairs_, [&](const HXL3_direction_pair& each) {
    return parallel(each.from, own) && parallel(each.to, known);
  });
}

bool HXL3_orientation::have_cones_crossing_axes() const {
  return std::ranges::any_of(cones_, [this](const HXL3_cone_condition& each) {
    return are_axes_crossing(each, cones_.front(), HXL3_nearly_parallel);
  });
}

bool HXL3_orientation::intersect_cones(bool may_have_freedom) {
  const HXL3_rotation before = rotation();
  const auto known = static_cast<std::ptrdiff_t>(pairs_.size());
  const auto is_known = [this](const HXL3_cone_condition& each) {
    return std::ranges::any_of(
        pairs_, [&](const HXL3_direction_pair& pair) { return parallel(pair.from, each.from); });
  };
  const auto add_next = [&] {
    for (const HXL3_cone_condition& each : cones_)
      if (const auto to = is_known(each) ? std::nullopt : find_direction(each, may_have_freedom))
        return add({each.from, *to}), true;
    return false;
  };
  // Each cone gives at most one direction. But one that is NaN never counts as known, and would be added
  // again.
  for (std::size_t i = 0; i < cones_.size(); ++i)
    if (is_determined() || !add_next()) break;
  if (!may_have_freedom || !turns_far_from(before)) return true;
  pairs_.erase(pairs_.begin() + known, pairs_.end());
  is_determined_ = false;
  return false;
}

std::optional<HXL3_dir_3d> HXL3_orientation::find_direction(const HXL3_cone_condition& of,
                                                            bool may_have_freedom) const {
  std::vector<HXL3_direction_cone> cones;
  for (const auto& [cone, from, solution] : cones_)
    if (parallel(from, of.from))
      cones.push_back({cone.axis, dot(from, of.from) < 0.0 ? -cone.projection : cone.projection});
  // The body is rigid, so the angle with a direction that is known already defines another cone.
  if (!pairs_.empty()) {
    const HXL3_direction_pair& first = pairs_.front();
    const double cosine = dot(first.from, of.from);
    if (of.solution && HXL3_is_zero_angle(dot(first.to, *of.solution) - cosine)) return of.solution;
    const double size = HXL3_current_globals().model_size;  // long axes count as more exact
    cones.push_back({size * first.to, size * cosine});
  }
  const HXL3_dir_3d now = of.solution.value_or(HXL3_rotate_direction(rotation(), of.from));
  if (may_have_freedom && cones.size() == 1) {
    // All directions of the cone are equally near to its axis.
    const bool is_on_axis = parallel(now, unit(cones.front().axis));
    return HXL3_nearest_on_cone(cones.front(), is_on_axis ? HXL3_half_turn_axis(body_, now) : now);
  }
  return HXL3_intersect_cones(cones, now, !of.solution && cones.size() > 1 && takes_other_branch());
}

// Directions are found one by one, so the choice of the first may require a large rotation for the next. And
// if the axes of two cones are nearly parallel, the shared direction may be anywhere.
bool HXL3_orientation::turns_far_from(const HXL3_rotation& start) const {
  const auto is_of_first = [this](const auto& each) { return parallel(each.from, cones_.front().from); };
  const auto crosses_first = [this](const auto& each) {
    return are_axes_crossing(each, cones_.front(), HXL3_roughly_parallel);
  };
  if (std::ranges::all_of(cones_, is_of_first) &&
      (cones_.size() == 1 || std::ranges::any_of(cones_, crosses_first)))
    return false;
  double greatest_error = 0.0;
  for (const auto& [cone, from, solution] : cones_) {
    const HXL3_dir_3d now = HXL3_rotate_direction(start, from);
    const double size = length(cone.axis);
    const auto angle = [size](double along) { return std::acos(std::clamp(along / size, -1.0, 1.0)); };
    greatest_error =
        std::max(greatest_error, solution ? std::acos(std::clamp(dot(now, *solution), -1.0, 1.0))
                                          : std::abs(angle(dot(now, cone.axis)) - angle(cone.projection)));
  }
  const HXL3_axis_angle turn = HXL3_rotation_axis_angle(rotation() * HXL3_rotation_inverse(start));
  return std::atan2(turn.sine, turn.cosine) > HXL3_nearby_factor * greatest_error + HXL3_angular_resolution();
}

// Any rotation that was found satisfies the first pair.
bool HXL3_orientation::is_satisfied_by(const HXL3_rotation& rotation) const {
  const auto is_satisfied = [&rotation](const HXL3_direction_pair& each) {
    return equal(HXL3_rotate_direction(rotation, each.from), each.to);
  };
  const auto is_on_cone = [&rotation](const HXL3_cone_condition& each) {
    const auto& [axis, projection] = each.cone;
    return std::abs(dot(rotation * each.from, axis) - projection) <=
           HXL3_angular_resolution() * length(axis) + HXL3_linear_resolution();
  };
  return (rotation_ || std::ranges::all_of(pairs_ | std::views::drop(1), is_satisfied)) &&
         std::ranges::all_of(cones_, is_on_cone);
}
