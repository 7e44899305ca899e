/*
 * Decides whether a place that two bodies are asked to share follows from those they are known to
 * share. Known places are stored as seen from the same body. Their directions and the ways between
 * them give a rotation, then a shift puts the second body onto all of them, and an asked place
 * follows if each such placement holds it. Placements are worked out by the first question that
 * needs them and kept in mutable members until another place is added.
 */
#include "preproc/common_places.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "foundation/thresholds.h"

namespace {

using end = HXL3_certain_tie::end;
using shape = HXL3_certain_tie::shape;
using kind = HXL3_g_node_type;

// Alone, or with others. Mostly all faces are square to each other, and then none does.
bool may_hold(const HXL3_common_place& known, const HXL3_common_place& asked) {
  // A quick test that can save working out placements. The height of a plane can't come from what
  // is free to slide along its normal, such as a plane square to it or a line along that normal.
  if (asked.here.is != shape::plane || !asked.is_place || known.here.is == shape::point) return true;
  return known.is_place &&
         (known.here.is == shape::plane ? !HXL3_lie_square(known.here.along, asked.here.along)
                                        : !HXL3_lie_parallel(known.here.along, asked.here.along));
}

// The way from one place to another that is as long from all of both.
HXL3_vec_3d way_between(const end& from, const end& to) {
  HXL3_vec_3d way = to.at - from.at;
  const auto only_along = [&way](const HXL3_vec_3d& normal) { way = dot(way, normal) * normal; };
  if (from.is == shape::line && to.is == shape::line && !HXL3_lie_parallel(from.along, to.along)) {
    only_along(unit(cross(from.along, to.along)));
    return way;
  }
  for (const auto& [plane, other] : {std::pair(&from, &to), std::pair(&to, &from)}) {
    if (plane->is != shape::plane) continue;
    const bool is_as_far = other->is == shape::point ||
                           (other->is == shape::plane ? HXL3_lie_parallel(plane->along, other->along)
                                                      : HXL3_lie_square(plane->along, other->along));
    if (!is_as_far) return {};
    only_along(plane->along);
  }
  // From a point at the origin to a line along z through (3, 4, 7), the way is (3, 4, 0), as the
  // part along the line is dropped.
  for (const end* line : {&from, &to})
    if (line->is == shape::line) way -= dot(way, line->along) * line->along;
  return way;
}

bool turns_to(const HXL3_rotation& turn, const HXL3_direction_pair& asked) {
  return equal(HXL3_rotate_direction(turn, asked.from), asked.to);
}

// Where a place of the second body shall be.
HXL3_flat_locus held_place(const HXL3_rotation& turn, const HXL3_common_place& of) {
  const kind on = of.here.is == shape::point  ? kind::point
                  : of.here.is == shape::line ? kind::line
                                              : kind::plane;
  // This is the shift that is needed, not the place itself: to get from 2 to 5 along the normal of
  // a plane, unturned, each shift with 3 along it will do.
  return {on, of.here.along, of.here.at - turn * of.there.at};
}

bool holds_in_place(const HXL3_translation& shift, const end& at) {
  const auto is_held = [&shift](const HXL3_vec_3d& way) {
    return length(shift.free_part(way)) < HXL3_hardly_any;
  };
  HXL3_dir_3d across1 = HXL3_dir_3d::x_axis(), across2 = HXL3_dir_3d::y_axis();
  if (at.is != shape::point) complete_frame(at.along, across1, across2);
  // A plane must not be free along its normal, nor a line across itself, but both may slide within
  // themselves. A point must pass all three tests.
  return (at.is == shape::line || is_held(at.along)) &&
         (at.is == shape::plane || (is_held(across1) && is_held(across2)));
}

}  // namespace

void HXL3_common_places::add(const HXL3_common_place& known) {
  known_.push_back(known_.empty() || known.here.on == known_.front().here.on ? known : known.seen_back());
  is_placed_ = false;
}

bool HXL3_common_places::tell(const HXL3_common_place& asked) const {
  if (known_.size() < 2) return false;  // it only tells itself
  const HXL3_common_place seen = asked.here.on == known_.front().here.on ? asked : asked.seen_back();
  if (std::ranges::none_of(known_, [&seen](const HXL3_common_place& each) { return may_hold(each, seen); }))
    return false;
  place();
  // Without placements nothing is certain. Beyond reach_, a small error in the turn could move the
  // place too far.
  return !placements_.empty() && distance(seen.here.at, known_.front().here.at) <= reach_ &&
         std::ranges::all_of(placements_, [&seen](const placement& as) { return meets(as, seen); });
}

void HXL3_common_places::place() const {
  // The flag is set before the work, so an early return leaves no placements, and tell says no
  // until add is called again.
  if (std::exchange(is_placed_, true)) return;
  placements_.clear();
  std::vector<HXL3_direction_pair> turns;
  for (const HXL3_common_place& each : known_)
    if (each.here.is != shape::point) turns.push_back({each.there.along, each.here.along});
  const auto cross_each_other = [&turns] {
    return std::ranges::any_of(turns, [&turns](const HXL3_direction_pair& each) {
      return length(cross(each.to, turns.front().to)) > HXL3_hardly_crossing;
    });
  };
  reach_ = cross_each_other() ? std::numeric_limits<double>::infinity() : 0.0;
  for (std::size_t i = 1; i < known_.size(); ++i)
    for (std::size_t k = 0; k < i; ++k) {
      if (!known_[i].is_place || !known_[k].is_place) continue;
      const HXL3_vec_3d here = way_between(known_[i].here, known_[k].here),
                        there = way_between(known_[i].there, known_[k].there);
      if (!HXL3_is_zero_length(length(here) - length(there))) return;  // they contradict each other
      if (is_zero(here)) continue;
      turns.push_back({unit(there), unit(here)});
      reach_ = std::max(reach_, length(here) / HXL3_clearly_less);
    }
  if (turns.empty()) return;
  const HXL3_rotation turn = HXL3_find_rotation(turns);
  const HXL3_dir_3d& axis = turns.front().to;
  const bool is_turned_fast = cross_each_other();
  // What holds at so many places about the axis holds all round.
  constexpr int enough = 3;
  // If all directions are parallel, the body can still turn about their axis, so it is tried at 0,
  // 1 and 2 radians. If some cross, one turn is enough.
  for (int i = 0; i < (is_turned_fast ? 1 : enough); ++i) {
    const HXL3_rotation next = HXL3_rotation_from_axis_angle(axis, std::sin(i), std::cos(i)) * turn;
    const std::optional<placement> found = find_placement(next, turns);
    if (!found) return placements_.clear();
    placements_.push_back(*found);
  }
}

std::optional<HXL3_common_places::placement> HXL3_common_places::find_placement(
    const HXL3_rotation& turn, std::span<const HXL3_direction_pair> all) const {
  if (!std::ranges::all_of(all, [&turn](const HXL3_direction_pair& each) { return turns_to(turn, each); }))
    return {};
  HXL3_translation shift(HXL3_hardly_crossing);
  for (const HXL3_common_place& each : known_)
    if (each.is_place) shift.move_onto(held_place(turn, each));
  // Each step above looks at one place only, so all are checked again with the final shift. Places
  // that contradict each other give no placement.
  const auto is_there = [&](const HXL3_common_place& each) {
    return !each.is_place || held_place(turn, each).is_reached_by(shift.vector());
  };
  return std::ranges::all_of(known_, is_there) ? std::optional(placement{turn, shift}) : std::nullopt;
}

bool HXL3_common_places::meets(const placement& as, const HXL3_common_place& asked) {
  const auto& [here, there, is_place] = asked;
  if (here.is != shape::point && !turns_to(as.turn, {there.along, here.along})) return false;
  // To reach the place isn't enough: while the shift is still free there, the bodies could slide
  // apart.
  return !is_place ||
         (held_place(as.turn, asked).is_reached_by(as.shift.vector()) && holds_in_place(as.shift, here));
}
