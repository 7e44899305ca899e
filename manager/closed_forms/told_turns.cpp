/*
 * Collects what is known about the rotation of a body and derives the rest. Turns map a direction
 * of the body to a known one, and leans only fix its component along a vector. settle_senses flips
 * turns that may look back until one rotation fits, and follow_leans converts leans into further
 * turns until the rotation is complete. rotation() uses the settled result if there is one, and
 * each added turn discards it.
 */
#include "closed_forms/told_turns.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <ranges>

#include "foundation/thresholds.h"

void HXL3_told_turns::add(const HXL3_direction_pair& turn) {
  // One turn is enough for a body with fewer than two directions. Otherwise a later target has to
  // cross the first one, since a parallel one leaves the body free to spin about it.
  is_complete_ = is_complete_ || directions_ < 2 ||
                 (!turns_.empty() && length(::cross(turn.to, turns_.front().to)) > HXL3_hardly_crossing);
  turns_.push_back(turn);
  settled_.reset();
}

bool HXL3_told_turns::settle_senses() {
  const std::span<HXL3_direction_pair> turns = turns_;
  const auto lead_there = [&](std::size_t count) {
    settled_ = HXL3_find_rotation(turns.first(count));
    return std::ranges::all_of(turns.first(count), [this](const HXL3_direction_pair& each) {
      return equal(HXL3_rotate_direction(*settled_, each.from), each.to);
    });
  };
  if (turns.size() < 2 || lead_there(turns.size())) return true;
  // Turns with a fixed sense get 2.0, more than any cosine, and come first; the others follow by
  // how little they have to turn. Keys of 0.9, 2.0 and -0.2 end up as 2.0, 0.9, -0.2. This can
  // also change which turn axis() returns.
  std::ranges::stable_sort(turns, std::greater(), [](const HXL3_direction_pair& each) {
    return each.may_look_back ? dot(each.from, each.to) : 2.0;
  });
  // Each turn is tested together with those before it, so the earlier ones keep their sense and
  // only the newcomer is flipped.
  for (std::size_t i = 1; i < turns.size(); ++i)
    if (turns[i].may_look_back && !lead_there(i + 1)) turns[i].to = -turns[i].to;
  return lead_there(turns.size());
}

bool HXL3_told_turns::tell_parallel(const HXL3_dir_3d& own, const HXL3_dir_3d& known) const {
  return std::ranges::any_of(turns_, [&](const HXL3_direction_pair& each) {
    return parallel(each.from, own) && parallel(each.to, known);
  });
}

bool HXL3_told_turns::cross() const {
  return std::ranges::any_of(leans_, [this](const lean& each) {
    return length(::cross(unit(each.along), unit(leans_.front().along))) > HXL3_hardly_crossing;
  });
}

bool HXL3_told_turns::follow_leans(bool may_be_loose) {
  const HXL3_rotation before = rotation();
  const auto told = static_cast<std::ptrdiff_t>(turns_.size());
  const auto is_known = [this](const lean& each) {
    return std::ranges::any_of(
        turns_, [&](const HXL3_direction_pair& turn) { return parallel(turn.from, each.from); });
  };
  // The search starts again at the first lean after each new turn, because that turn may make a
  // direction solvable that wasn't before.
  const auto follow_next = [&] {
    for (const lean& each : leans_)
      if (const auto to = is_known(each) ? std::nullopt : find_direction(each, may_be_loose))
        return add({each.from, *to}), true;
    return false;
  };
  while (!is_complete() && follow_next()) {
  }
  // This has to be asked before the new turns are erased, as it compares the rotation they lead to
  // with the earlier one.
  if (!may_be_loose || !lead_far_from(before)) return true;
  turns_.erase(turns_.begin() + told, turns_.end());
  is_complete_ = false;
  return false;
}

std::optional<HXL3_dir_3d> HXL3_told_turns::find_direction(const lean& of, bool may_be_loose) const {
  std::vector<HXL3_told_reach> told;
  // Leans of an opposite body direction tell of this one as well, with the reach negated.
  for (const lean& each : leans_)
    if (parallel(each.from, of.from))
      told.push_back({each.along, dot(each.from, of.from) < 0.0 ? -each.reach : each.reach});
  if (!turns_.empty()) {
    const HXL3_direction_pair& first = turns_.front();
    // A rotation keeps the angle between two directions of the body, so the first turn acts as one
    // more reach, along its target.
    const double to_axis = dot(first.from, of.from);
    if (of.meant && HXL3_is_zero_angle(dot(first.to, *of.meant) - to_axis)) return of.meant;
    const double size = HXL3_current_globals().model_size;  // the longer the more exact
    told.push_back({size * first.to, size * to_axis});
  }
  const HXL3_dir_3d now = of.meant.value_or(HXL3_rotate_direction(rotation(), of.from));
  if (may_be_loose && told.size() == 1) return HXL3_nearest_leaning_direction(told.front(), now);
  return HXL3_find_leaning_direction(told, now, !of.meant && told.size() > 1 && takes_other_way());
}

// Those of several directions are followed one by one. What the first has turned to may leave the next one
// only a long way. And where the known directions nearly agree, the one across both may be anywhere.
bool HXL3_told_turns::lead_far_from(const HXL3_rotation& turn) const {
  const auto is_of_first = [this](const lean& each) { return parallel(each.from, leans_.front().from); };
  const auto crosses_first = [this](const lean& each) {
    return length(::cross(unit(each.along), unit(leans_.front().along))) > HXL3_leaning_a_little;
  };
  if (std::ranges::all_of(leans_, is_of_first) &&
      (leans_.size() == 1 || std::ranges::any_of(leans_, crosses_first)))
    return false;
  double missing = 0.0;
  for (const lean& each : leans_) {
    const HXL3_dir_3d now = HXL3_rotate_direction(turn, each.from);
    const double size = length(each.along);
    // The reach divided by the length is the cosine of the angle. If 60 degrees are asked and 90
    // are there, 30 are missing. Rounding may push the quotient beyond 1, where acos has no value.
    const auto angle = [size](double reach) { return std::acos(std::clamp(reach / size, -1.0, 1.0)); };
    missing = std::max(missing, each.meant ? std::acos(std::clamp(dot(now, *each.meant), -1.0, 1.0))
                                           : std::abs(angle(dot(now, each.along)) - angle(each.reach)));
  }
  const HXL3_axis_angle way = HXL3_rotation_axis_angle(rotation() * HXL3_rotation_inverse(turn));
  return std::atan2(way.sine, way.cosine) > HXL3_close_by * missing + HXL3_angular_resolution();
}

// The first turn is made in any case, and so are those that have been settled.
bool HXL3_told_turns::are_met_by(const HXL3_rotation& turn) const {
  const auto leads_there = [&turn](const HXL3_direction_pair& each) {
    return equal(HXL3_rotate_direction(turn, each.from), each.to);
  };
  const auto leads_as_far = [&turn](const lean& each) {
    return std::abs(dot(turn * each.from, each.along) - each.reach) <=
           HXL3_angular_resolution() * length(each.along) + HXL3_linear_resolution();
  };
  return (settled_ || std::ranges::all_of(turns_ | std::views::drop(1), leads_there)) &&
         std::ranges::all_of(leans_, leads_as_far);
}
