#include "closed_forms/held_line.h"

#include <algorithm>
#include <cmath>

#include "model/geometry.h"
#include "values/place_point.h"

void HXL3_held_line::hold(const HXL3_fixed_constraint& constraint) {
  if (constraint.type_class() == HXL3_ANGLE_LIKE) return hold_at_angle(constraint.normal(), constraint.value);
  if (const auto& wall = constraint.wall)
    return add({HXL3_g_node_type::plane, {wall->point, wall->normal}, constraint.value});
  const double size = constraint.value_ahead();
  held_distance held(constraint.fixed_geometry->centre_kind(), constraint.ray(), size, &constraint);
  held.normal = constraint.direction;
  add(held);
}

void HXL3_held_line::add(const held_distance& held) {
  distances_.add(held);
  for (int i = distances_.size() - 1; i > 0 && distances_[i].from > distances_[i - 1].from; --i)
    std::swap(distances_[i], distances_[i - 1]);
}

// --- Where that leaves it ---

HXL3_closed_form HXL3_held_line::place(HXL3_branch& branch) {
  const HXL3_short_list<held_distance, 3> asked = distances_;
  place_by_all(branch);
  // Where the constraints hardly determine it, the line may have got far off.
  const auto is_kept = [this](const held_distance& each) { return each.is_kept_by(line); };
  if (result_ == HXL3_closed_form::placed) check(std::all_of(asked.begin(), asked.end(), is_kept));
  return result_;
}

bool HXL3_held_line::held_distance::is_kept_by(const HXL3_ray_3d& placed) const {
  const double now = is_from_point() ? placed.distance_to_point(known.point)
                     : is_from_line()
                         ? placed.distance_to_line(known)
                         : HXL3_pla_3d(known.point, known.direction).distance_to_point(placed.point);
  return std::abs(now - std::abs(size)) < 10.0 * HXL3_linear_resolution();
}

void HXL3_held_line::place_by_all(HXL3_branch& branch) {
  // A line through a point has no other distance to keep, if its direction is known.
  const auto touches = [](const held_distance& each) { return each.is_touched(); };
  if (!can_turn() && distances_.size() > 1 && std::any_of(distances_.begin(), distances_.end(), touches))
    weigh(HXL3_unplaceable_measure);
  choose_sides(branch);
  for (const held_distance& each : distances_) {
    if (each.is_from_plane()) lie_along_plane(each.known.direction);
    if (each.is_from_line()) lie_along_line(each, branch);
  }
  while (trade_distance(branch)) {
  }
  if (distances_.size() > 2) use_third_distance(branch);
  if (distances_.is_empty() && angles_.is_empty()) return;
  turn(&branch);
  move_across(branch);
}

// On which side of a plane or line, where the constraint doesn't say.
void HXL3_held_line::choose_sides(HXL3_branch& branch) {
  for (held_distance& each : distances_) {
    if (each.is_from_point() || each.is_zero() || !each.constraint || each.constraint->alignment.end2() != 0)
      continue;
    const HXL3_pla_3d beside(each.known.point, each.is_from_plane() ? each.known.direction : normal_of(each));
    if (branch.next(HXL3_is_behind(beside.height_of(line.point)))) each.size = -each.size;
  }
}

// What can't be met is noted, and the rest is met all the same, so that the same choices come up each time.
void HXL3_held_line::check(bool can_be_met) {
  if (!can_be_met) result_ = HXL3_closed_form::failed;
}

// Where both are 0 or more, they're sines.
void HXL3_held_line::weigh(double measure) {
  const double so_far = measure_.value_or(1.0);
  measure_ = std::min(so_far, measure) < 0.0 ? std::min(so_far, measure) : so_far * measure;
}

// --- The direction ---

bool HXL3_held_line::can_turn() const {
  const bool is_parallel = !angles_.is_empty() && HXL3_is_zero_angle(std::sin(angles_[0].size));
  return !keeps_direction_ && !is_parallel && angles_.size() < 2;
}

// Without a branch, it is a correction that stays on its side.
void HXL3_held_line::turn(HXL3_branch* branch) {
  if (angles_.is_empty()) return;
  HXL3_dir_3d direction = line.direction;
  const held_angle& a = angles_[0];
  if (angles_.size() == 1) {
    HXL3_place_direction_at_angle(direction, a.to, a.size);
  } else {
    const held_angle& b = angles_[1];
    HXL3_freedom_status side = HXL3_direction_side(direction, a.to, b.to);
    if (branch) {
      side = branch->next(side);
      weigh(HXL3_independence_of_angles(direction, a.to, b.to));
    }
    check(HXL3_place_direction_at_two_angles(direction, a.to, b.to, a.size, b.size, side) !=
          HXL3_no_placement);
  }
  const HXL3_vec_3d pivot = nearest_to_known(direction);
  line = {pivot + dot(line.point - pivot, line.direction) * direction, direction};
}

// The place of the line about which it turns to a new direction.
HXL3_vec_3d HXL3_held_line::nearest_to_known(const HXL3_dir_3d& turned) const {
  if (distances_.is_empty()) return line.point;
  const held_distance& last = distances_[distances_.size() - 1];
  if (last.is_from_point()) return line.project(last.known.point);
  // Where a line and one that will be parallel are nearest now is just as likely far away.
  constexpr double nearly_parallel = 0.01;
  const auto runs_beside_known = [&](const HXL3_dir_3d& direction) {
    return length(cross(direction, last.known.direction)) < nearly_parallel;
  };
  if (last.is_from_plane() || runs_beside_known(line.direction) || runs_beside_known(turned))
    return line.point;
  HXL3_vec_3d here, there;
  line.closest_points(here, there, last.known);
  return here;
}

// --- The place across it ---

HXL3_dir_3d HXL3_held_line::normal_of(const held_distance& from_line) const {
  if (from_line.normal && perpendicular(*from_line.normal, line.direction)) return *from_line.normal;
  HXL3_vec_3d here, there;
  return line.closest_points(here, there, from_line.known)
             ? common_normal(line.direction, from_line.known.direction)
             : from_line.known.normal_to_point(line.point);
}

// Seen along the line, a point is as good as a parallel line, and any other line as a plane.
HXL3_offset_surface HXL3_held_line::surface_of(const held_distance& held) const {
  const HXL3_ray_3d& known = held.known;
  if (held.is_from_plane())
    return HXL3_offset_surface::from(HXL3_pla_3d(known.point, known.direction), held.size);
  if (held.is_from_line() && !run_along(known.direction, line.direction))
    return HXL3_offset_surface::from(HXL3_pla_3d(known.point, normal_of(held)), held.size);
  return HXL3_offset_surface::from(HXL3_ray_3d(known.point, line.direction), held.size);
}

// The sine at which the two surfaces cross where the line is. Some are known to be parallel, wherever it is.
void HXL3_held_line::weigh_place() {
  const held_distance &one = distances_[0], &other = distances_[1];
  if (one.is_touched() || other.is_touched()) {
    // A point that the line runs through already says how far it is from a plane.
    if (one.is_from_plane() && other.is_coincidence() && !one.is_coincidence())
      weigh(HXL3_unplaceable_measure);
    return;
  }
  const HXL3_gradient a = HXL3_gradient_of(surface_of(one), line.point),
                      b = HXL3_gradient_of(surface_of(other), line.point);
  const bool is_in_centre = a.shape != HXL3_gradient::form::across || b.shape != HXL3_gradient::form::across;
  const double sine = is_in_centre ? 1.0 : HXL3_gradient_independence(a, b);
  // Between two points it can also turn.
  const bool turns = can_turn() && one.is_from_point();
  const double cosine = std::abs(dot(line.direction, unit(one.known.point - other.known.point)));
  weigh(turns ? std::max(sine, cosine) : sine);
}

void HXL3_held_line::move_across(HXL3_branch& branch) {
  if (distances_.size() == 2) {
    weigh_place();
    if (!branch.finds_present()) make_room();
  }
  HXL3_offset_surface surfaces[3] = {HXL3_offset_surface::from(HXL3_pla_3d(line.point, line.direction), 0.0)};
  std::size_t count = 1;
  for (const held_distance& each : distances_) {
    if (each.is_from_plane() && !perpendicular(line.direction, each.known.direction)) {
      result_ = HXL3_closed_form::contradiction;
      return;
    }
    surfaces[count++] = surface_of(each);
  }
  place_on({surfaces, count}, branch);
}

void HXL3_held_line::place_on(std::span<const HXL3_offset_surface> surfaces, HXL3_branch& branch) {
  const HXL3_fixed_constraint* a = distances_.size() == 2 ? distances_[0].constraint : nullptr;
  const HXL3_fixed_constraint* b = distances_.size() == 2 ? distances_[1].constraint : nullptr;
  // Distances that nothing has changed are exact. They leave the line where it is, also next to a place where
  // it would touch.
  const bool are_exact = a && b && a->ends_fixed_or_in_one_set && b->ends_fixed_or_in_one_set;
  const HXL3_globals& settings = HXL3_current_globals();
  const HXL3_saved_resolutions resolutions(
      are_exact ? 50.0 * settings.numeric_length_tolerance : settings.linear_resolution,
      are_exact ? 50.0 * HXL3_singular : settings.angular_resolution);

  check(HXL3_place_on_surfaces(line.point, surfaces, branch) == HXL3_closed_form::placed);
}
