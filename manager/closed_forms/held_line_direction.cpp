#include <algorithm>
#include <cmath>
#include <numbers>

#include "closed_forms/held_line.h"
#include "foundation/thresholds.h"
#include "values/cir_3d.h"
#include "values/place_line.h"

// What distances say about the direction of a line.

namespace {

constexpr double right_angle = std::numbers::pi / 2.0;

double linear_resolution() { return HXL3_linear_resolution(); }

bool closest_points_exist(const HXL3_ray_3d& a, const HXL3_ray_3d& b) {
  HXL3_vec_3d on_a, on_b;
  return a.closest_points(on_a, on_b, b);
}

double sine_between(const HXL3_vec_3d& a, const HXL3_vec_3d& b) { return length(cross(unit(a), unit(b))); }

// The other side in a right triangle, if it isn't just a line.
double leg(double hypotenuse, double other_leg) {
  const double rest = hypotenuse - std::abs(other_leg);
  return rest < linear_resolution() ? 0.0 : std::sqrt(rest * (hypotenuse + std::abs(other_leg)));
}

// Across the axis, and with `height` as its share in `reach`. There is one on either side of that.
HXL3_dir_3d direction_across(const HXL3_dir_3d& axis, const HXL3_vec_3d& reach, double height,
                             bool on_other_side) {
  const double size = length(reach), aside = leg(size, height);
  return unit(std::clamp(height, -size, size) * reach +
              (on_other_side ? -aside : aside) * cross(axis, reach));
}

}  // namespace

// --- Two distances ---

// Only at a certain angle does a line through a point keep another distance, or one beside two parallel lines
// keep both. Answers whether there was such a distance to be traded for its angle.
bool HXL3_held_line::trade_distance(HXL3_branch& branch) {
  if (!can_turn()) return false;
  for (const held_distance& touched : distances_) {
    if (!touched.is_touched()) continue;
    for (int i = 0; i < distances_.size(); ++i) {
      held_distance& other = distances_[i];
      if (&other == &touched || other.is_from_plane()) continue;
      if (other.is_from_line())
        lie_beside(other, touched.known.point, 0.0, &branch);
      else
        slant(touched.known.point, other.known.point, other.size, &branch);
      distances_.remove(i);
      return true;
    }
  }
  for (int i = 0; i < distances_.size(); ++i) {
    for (int j = i + 1; j < distances_.size(); ++j) {
      held_distance &one = distances_[i], &other = distances_[j];
      if (!one.is_from_line() || !other.is_from_line() ||
          !run_along(one.known.direction, other.known.direction) ||
          run_along(one.known.direction, line.direction))
        continue;
      // Beside parallel lines, a line that is nearly parallel is meant to be so.
      if (angles_.is_empty() && length(cross(one.known.direction, line.direction)) < HXL3_hardly_crossing) {
        hold_along(one.known.direction, branch);
        return false;
      }
      const bool is_opposite = dot(one.known.direction, other.known.direction) < 0.0;
      lie_beside(one, other.known.point, is_opposite ? other.size : -other.size, &branch);
      distances_.remove(j);
      return true;
    }
  }
  return false;
}

// Where it must be parallel, or is known to be. One that runs beside the known line, and has nothing else to
// keep, becomes so: nearly parallel lines have no distance that all can agree on.
void HXL3_held_line::lie_along_line(const held_distance& from_line, HXL3_branch& branch) {
  const HXL3_dir_3d& direction = from_line.known.direction;
  const bool coincides = from_line.constraint && from_line.constraint->is_coincidence_type();
  const bool runs_beside =
      distances_.size() == 1 && angles_.is_empty() && !closest_points_exist(line, from_line.known);
  if (keeps_direction_ || (!coincides && !runs_beside)) return;
  if (angles_.is_empty())
    hold_along(direction, branch);
  else
    keep_direction();
}

void HXL3_held_line::lie_along_plane(const HXL3_dir_3d& normal) {
  const bool does_already = !angles_.is_empty() && run_along(angles_[0].to, normal);
  if (can_turn() && !does_already) hold_at_angle(normal, right_angle);
}

// The line and a known one are both parallel to one plane, and the distance between them is that of the known
// line from the plane in which this one lies. That plane is to leave a point so far ahead of it.
void HXL3_held_line::lie_beside(held_distance& from_line, const HXL3_vec_3d& point, double ahead,
                                HXL3_branch* branch) {
  const HXL3_dir_3d& axis = from_line.known.direction;
  const HXL3_vec_3d offset = point - from_line.known.point, reach = offset - dot(offset, axis) * axis;
  const HXL3_dir_3d normal = normal_of(from_line);
  bool is_on_other_side = dot(normal, cross(axis, reach)) < -linear_resolution();
  if (branch) {
    is_on_other_side = branch->next(is_on_other_side);
    weigh(is_zero(reach) ? 0.0 : sine_between(normal, reach));
  }
  const double height = from_line.size + ahead;
  check(std::abs(height) < length(reach) + linear_resolution());
  if (is_zero(reach)) return;
  from_line.normal = direction_across(axis, reach, height, is_on_other_side);
  hold_at_angle(*from_line.normal, right_angle);
}

// The line passes two points so that they are `across` apart when seen along it.
void HXL3_held_line::slant(const HXL3_vec_3d& from, const HXL3_vec_3d& to, double across,
                           HXL3_branch* branch) {
  HXL3_dir_3d chord;
  const double size = normalise(to - from, chord);
  const bool runs_through_both = HXL3_is_zero_length(across);
  bool is_reversed = dot(line.direction, chord) < -HXL3_angular_resolution();
  if (branch) {
    is_reversed = branch->next(is_reversed);
    if (!runs_through_both) weigh(std::abs(dot(line.direction, chord)));
  }
  check(std::abs(across) < size + linear_resolution());
  if (HXL3_is_zero_length(size)) return weigh(0.0);
  if (is_reversed) chord = -chord;
  if (runs_through_both) {
    // Now the line is directed, and other angles can only agree with that.
    for (const held_angle& each : angles_) {
      const double excess = dot(each.to, chord) - std::cos(each.size);
      check(HXL3_is_zero_length(excess * size));
      chord = unit(chord - excess * each.to);
    }
    angles_ = {};
  }
  hold_at_angle(chord, std::atan2(std::min(std::abs(across), size), leg(size, across)));
}

// As it is directed, the line may pass a point too near or too far to keep another distance as well. Then it
// turns until it can just keep both.
void HXL3_held_line::make_room() {
  held_distance &one = distances_[0], &from_point = distances_[1];
  if (!can_turn() || one.normal || one.is_from_plane() || !from_point.is_from_point()) return;
  const HXL3_vec_3d offset = from_point.known.point - one.known.point;
  const double radius = std::abs(from_point.size);
  if (one.is_from_point()) {
    const double now = length(cross(line.direction, offset)), other_radius = std::abs(one.size);
    const double wanted = std::clamp(now, std::abs(other_radius - radius), other_radius + radius);
    if (wanted == now) return;
    slant(one.known.point, from_point.known.point, wanted, nullptr);
  } else {
    if (run_along(one.known.direction, line.direction)) return;
    const double now = dot(offset, normal_of(one)) - one.size;
    const double wanted = std::clamp(now, -radius, radius);
    if (wanted == now) return;
    lie_beside(one, from_point.known.point, wanted, nullptr);
  }
  turn(nullptr);
}

// --- A third distance ---

// Most of these cases lie in one plane.
void HXL3_held_line::use_third_distance(HXL3_branch& branch) {
  pass_beside_point(branch);
  enter_plane();
  meet_in_plane();
  while (trade_distance(branch)) {
  }
  if (distances_.size() > 2) touch_in_plane(branch);
}

// A line at an angle to a known one, and at distances from that and from a point of it, can only pass it at
// one place on either side of the point. What it can still do is to circle there.
void HXL3_held_line::pass_beside_point(HXL3_branch& branch) {
  if (!distances_[0].is_from_line() || !distances_[2].is_from_point() || angles_.size() != 1 || !can_turn())
    return;
  const held_angle& angle = angles_[0];
  const int i = run_along(distances_[0].known.direction, angle.to) ? 0 : 1;
  const held_distance one = distances_[i], other = distances_[1 - i], point = distances_[2];
  if (!run_along(one.known.direction, angle.to) || !one.known.contains_point(point.known.point) ||
      !(one.is_zero() || other.is_zero()))
    return;

  const double radius = std::abs(point.size), gap = std::abs(one.size);
  check(gap < radius + linear_resolution());
  HXL3_vec_3d here, passed;
  line.closest_points(here, passed, one.known);
  const bool is_behind = branch.next(dot(passed - point.known.point, angle.to) < -linear_resolution());
  const double ahead = leg(radius, gap) / std::sin(angle.size);
  passed = point.known.point + (is_behind ? -ahead : ahead) * angle.to;
  if (!one.is_zero()) return circle_until_met(one, passed, other.known, branch);
  distances_ = {};
  distances_.add(other);
  distances_.add({HXL3_g_node_type::point, {passed, {}}});
}

// From where it passes the known line, this one is some way outwards, and square to that. So the outward
// direction alone decides whether it lies in a plane with the other line.
void HXL3_held_line::circle_until_met(const held_distance& from_line, const HXL3_vec_3d& passed,
                                      const HXL3_ray_3d& met, HXL3_branch& branch) {
  const HXL3_dir_3d axis = angles_[0].to;
  const double sine = std::sin(angles_[0].size), cosine = std::cos(angles_[0].size);
  const double gap = dot(from_line.known.direction, axis) < 0.0 ? -from_line.size : from_line.size;
  const HXL3_vec_3d offset = passed - met.point;
  const HXL3_vec_3d reach = cross(axis, sine * cross(offset, met.direction) + gap * cosine * met.direction);
  const double height =
      -cosine * dot(offset, cross(axis, met.direction)) - gap * sine * dot(axis, met.direction);
  check(std::abs(height) < length(reach) + linear_resolution());

  const HXL3_vec_3d now = cross(line.direction, axis);
  const bool is_on_other_side = branch.next(HXL3_is_behind(dot(now, cross(axis, reach))));
  const bool is_met_anywhere = is_zero(reach);
  weigh(is_met_anywhere ? 0.0 : sine_between(now, reach));
  const HXL3_dir_3d outward =
      is_met_anywhere ? unit(now) : direction_across(axis, reach, height, is_on_other_side);
  const HXL3_ray_3d placed(passed + gap * outward, unit(cosine * axis + sine * cross(axis, outward)));
  line = {placed.project(line.point), placed.direction};
  angles_ = {};
  distances_ = {};
}

// A line that meets two others lies in a plane beside the third. There are many of these, and it stays in the
// one where it is.
void HXL3_held_line::enter_plane() {
  if (distances_.size() < 3 || distances_[0].is_from_plane() || !angles_.is_empty()) return;
  const auto is_met = [](const held_distance& each) { return each.is_from_line() && each.is_zero(); };
  const auto third = std::find_if_not(distances_.begin(), distances_.end(), is_met);
  held_distance& beside = third == distances_.end() ? distances_[0] : *third;
  if (!beside.is_from_line() || std::count_if(distances_.begin(), distances_.end(), is_met) < 2) return;
  beside = {HXL3_g_node_type::plane, {beside.known.point, normal_of(beside)}, beside.size};
  std::swap(beside, distances_[0]);
  const HXL3_dir_3d& normal = distances_[0].known.direction;
  lie_along_plane(normal);
  for (int i = 1; i < distances_.size(); ++i) weigh(std::abs(dot(distances_[i].known.direction, normal)));
}

// A line in a plane meets another where that crosses the plane, and passes one that is square to the plane at
// the distance from its point there.
void HXL3_held_line::meet_in_plane() {
  if (distances_.is_empty() || !distances_[0].is_from_plane()) return;
  const HXL3_pla_3d plane = distances_[0].plane();
  for (held_distance& each : distances_) {
    if (!each.is_from_line()) continue;
    HXL3_vec_3d crossing;
    if (plane.intersect_line(crossing, each.known) != HXL3_meeting::one) continue;
    if (each.is_zero() || run_along(each.known.direction, plane.normal))
      each = {HXL3_g_node_type::point, {crossing, {}}, each.size};
  }
}

// In its plane, the line touches two circles around known points.
void HXL3_held_line::touch_in_plane(HXL3_branch& branch) {
  if (!distances_[0].is_from_plane() || !distances_[1].is_from_point() || !distances_[2].is_from_point()) {
    weigh(HXL3_not_placeable_as_it_stands);
    result_ = HXL3_closed_form::needs_iteration;
  } else {
    const HXL3_pla_3d plane = distances_[0].plane();
    const auto circle_around = [&](const held_distance& held) {
      const HXL3_vec_3d centre = plane.project(held.known.point);
      const double height = distance(centre, held.known.point), reach = std::abs(held.size);
      check(height < reach + linear_resolution());
      return HXL3_cir_3d(centre, plane.normal, leg(reach, height));
    };
    const HXL3_cir_3d a = circle_around(distances_[1]), b = circle_around(distances_[2]);
    const HXL3_vec_3d between = a.axis.point - b.axis.point;
    weigh(is_zero(between) ? 0.0 : std::abs(dot(line.direction, unit(between))));
    const HXL3_freedom_status sides = branch.next(HXL3_two_circles_tangent_side(line, a, b));
    turn(&branch);
    if (!perpendicular(line.direction, plane.normal))
      result_ = HXL3_closed_form::contradiction;
    else
      check(HXL3_place_line_tangent_to_two_circles(line, a, b, sides) != HXL3_no_placement);
  }
  angles_ = {};
  distances_ = {};
}
