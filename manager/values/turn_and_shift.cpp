/*
 * Finds the turn and then the shift that bring a body to where it is held, and fits a rigid motion
 * to moved places. HXL3_shift collects perpendicular unit directions in held_ as places are
 * visited, and moves way_ only across them, so what an earlier place settled stays settled. The
 * order of the places therefore decides which of them win.
 */
#include "values/turn_and_shift.h"

#include <algorithm>

HXL3_rotation HXL3_find_rotation(std::span<const HXL3_direction_pair> turns) {
  if (turns.empty()) return {};
  const HXL3_direction_pair& first = turns.front();
  const HXL3_rotation onto_first = HXL3_rotation_between(first.from, first.to);
  if (turns.size() == 1) return onto_first;
  const auto sine = [&first](const HXL3_direction_pair& other) {
    return length(cross(first.from, other.from));
  };
  // The pair farthest from parallel to the first settles the turn about it best; the first itself
  // has a sine of 0.
  const HXL3_direction_pair& second = *std::ranges::max_element(turns, {}, sine);
  const HXL3_dir_3d& axis = first.to;
  const auto across = [&axis](const HXL3_vec_3d& v) { return v - dot(v, axis) * axis; };
  const HXL3_vec_3d from = across(onto_first * second.from), to = across(second.to);
  if (HXL3_is_zero_angle(length(from)) || HXL3_is_zero_angle(length(to))) return onto_first;
  // Both are across the axis, so this turn leaves the first pair matched. Opposite ones would
  // leave the axis open, so it is passed along.
  return HXL3_rotation_between(unit(from), unit(to), &axis) * onto_first;
}

bool HXL3_held_place::is_reached_by(const HXL3_vec_3d& shift) const {
  const HXL3_vec_3d left = way - shift;
  switch (on) {
    case HXL3_g_node_type::plane: return HXL3_is_zero_length(dot(left, direction));
    case HXL3_g_node_type::line: return is_zero(cross(left, direction));
    default: return is_zero(left);
  }
}

void HXL3_shift::go_to(const HXL3_held_place& place) {
  if (is_held()) return;
  if (place.on == HXL3_g_node_type::plane) return reach(place.direction, dot(place.direction, place.way));
  if (place.on != HXL3_g_node_type::line) {
    way_ += free_part(place.way - way_);
    // Nothing is free any more, even if earlier places kept this one from being reached.
    held_count_ = 3;
    return;
  }
  HXL3_dir_3d e1, e2;
  complete_frame(place.direction, e1, e2);
  if (held_count_ == 0) {
    way_ = place.way - dot(place.way, place.direction) * place.direction;
    held_ = {e1, e2};
    held_count_ = 2;
    return;
  }
  reach(e1, dot(e1, place.way));
  reach(e2, dot(e2, place.way));
}

void HXL3_shift::reach(const HXL3_dir_3d& along, double distance) {
  if (is_held()) return;
  const HXL3_vec_3d free = free_part(along);
  const double share = length(free);
  if (share < least_share_) return;
  const HXL3_vec_3d direction = free / share;
  // A move along the free direction counts only by its share. With x held, along = (0.6, 0.8, 0)
  // and distance 4 from a zero way, the share is 0.8 and the move is 5 along y.
  way_ += (distance - dot(along, way_)) / share * direction;
  held_[held_count_++] = direction;
}

HXL3_vec_3d HXL3_shift::free_part(HXL3_vec_3d of) const {
  if (is_held()) return {};
  for (int i = 0; i < held_count_; ++i) of -= dot(of, held_[i]) * held_[i];
  return of;
}
std::optional<HXL3_dir_3d> HXL3_shift::last_free_way() const {
  return held_count_ == 2 ? std::optional(unit(cross(held_[0], held_[1]))) : std::nullopt;
}

std::optional<HXL3_dir_3d> HXL3_shift::any_free_way() const {
  if (held_count_ == 0) return HXL3_dir_3d::x_axis();
  return held_count_ == 1 ? any_perpendicular(unit(held_[0])) : last_free_way();
}

namespace {

HXL3_vec_3d middle_of(std::span<const HXL3_moved_place> places, HXL3_vec_3d HXL3_moved_place::*at) {
  HXL3_vec_3d sum;
  for (const HXL3_moved_place& each : places) sum += each.*at;
  return 1.0 / static_cast<double>(places.size()) * sum;
}

}  // namespace

// Its turn is found by a few steps of least squares.
HXL3_transform_3d HXL3_rigid_fit(std::span<const HXL3_moved_place> places) {
  constexpr int steps = 10;
  const HXL3_vec_3d from = middle_of(places, &HXL3_moved_place::from),
                    to = middle_of(places, &HXL3_moved_place::to);
  HXL3_transform_3d motion;
  for (int step = 0; step < steps; ++step) {
    HXL3_vec_3d torque;
    double inertia = 0.0;
    for (const HXL3_moved_place& each : places) {
      const HXL3_vec_3d at = motion.rotation * (each.from - from);
      torque += cross(at, each.to - to);
      inertia += dot(at, at);
    }
    HXL3_dir_3d axis;
    // This is the sine of the missing angle where all places lie across the axis. For (1, 0, 0)
    // and (-1, 0, 0) going to (0, 1, 0) and (0, -1, 0), the turns add up to 1, 1.5403, then
    // 1.5708.
    const double angle = inertia > 0.0 ? normalise(1.0 / inertia * torque, axis) : 0.0;
    if (angle == 0.0) break;
    motion.rotation =
        HXL3_rotation_from_axis_angle(axis, -std::sin(angle), std::cos(angle)) * motion.rotation;
  }
  motion.place_point(from, to);
  return motion;
}
