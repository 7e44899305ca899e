/*
 * Collects what known geometry asks of a plane, as angles for its normal and signed distances, and
 * then turns and shifts the plane to meet it. Distances from lines and a second distance also
 * yield angles, so the direction can be settled first and the place after it by one shift along
 * the normal. Sides and measures are taken from where the plane is now, so everything is held
 * before place() moves it. Surplus demands show in the measure, and impossible ones in the result.
 */
#include "closed_forms/held_plane.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "closed_forms/gradient.h"
#include "model/geometry.h"
#include "values/place_point.h"

namespace {

constexpr double right_angle = 0.5 * std::numbers::pi;

bool run_along(const HXL3_dir_3d& a, const HXL3_dir_3d& b) { return parallel(a, b); }

// Directions to a point that is nearly on a line through another say little about it.
HXL3_vec_3d beside(const HXL3_ray_3d& from, bool is_line, const HXL3_vec_3d& point) {
  return is_line ? from.project(point) : from.point;
}

}  // namespace

// The sine is also 0 at a half turn, so either sense counts.
bool HXL3_held_plane::held_angle::is_parallel() const { return HXL3_is_zero_angle(std::sin(size)); }

// --- What holds it ---

// Where the constraint doesn't say on which side, the plane keeps its own.
void HXL3_held_plane::hold(const HXL3_fixed_constraint& to, HXL3_branch& branch) {
  if (to.type_class() == HXL3_ANGLE_LIKE) return hold_at_angle(to.normal(), to.value);
  const auto ahead = [&](double size, int asked_side, double now) {
    // At 0 with no side asked there is nothing to choose, so the branch isn't asked.
    const bool has_side = asked_side != 0 || !HXL3_is_zero_length(to.value);
    return has_side && branch.is_behind(asked_side, now) ? -size : size;
  };
  const bool is_circle = to.fixed_kind() == HXL3_g_node_type::circle;
  // A circle that coincides holds the plane by its own plane; otherwise it goes on below, by its
  // centre.
  if (to.fixed_kind() == HXL3_g_node_type::plane || (is_circle && to.type == HXL3_COINCIDENT)) {
    const HXL3_pla_3d known = to.plane();
    const HXL3_alignment_code& alignment = is_circle ? to.second_alignment : to.alignment;
    const double size = is_circle ? to.alternate_value : to.value;
    return hold_ahead_of_plane(known, ahead(size, alignment.end2(), known.height_of(plane.point)));
  }
  const bool is_line = to.fixed_geometry->centre_kind() == HXL3_g_node_type::line;
  const HXL3_ray_3d from = is_line ? to.ray() : HXL3_ray_3d(to.point(), {});
  const HXL3_vec_3d nearest = beside(from, is_line, plane.point);
  // Here the height is that of the known place over this plane, while for a known plane it is the
  // other way round.
  const double distance = ahead(to.value, to.alignment.end1(), plane.height_of(nearest));
  if (is_line) hold_across(from.direction);
  add_distance({from, distance, is_line});
}

void HXL3_held_plane::hold_at_angle(const HXL3_dir_3d& direction, double angle) {
  if (angles_.size() == 2) return weigh(HXL3_unplaceable_measure);
  if (angles_.size() == 1) {
    const held_angle& other = angles_[0];
    // A parallel angle already settles the normal, so a further one isn't added.
    if (other.is_parallel()) return weigh(HXL3_unplaceable_measure);
    weigh(HXL3_independence_of_angles(plane.normal, other.to, direction));
  }
  angles_.add({direction, angle});
}

void HXL3_held_plane::hold_across(const HXL3_dir_3d& direction) {
  // A normal along something square to this direction is already across it. Without this test, a
  // repeated demand would use up the second angle.
  const bool is_known = std::ranges::any_of(angles_, [&](const held_angle& each) {
    return each.is_parallel() ? perpendicular(each.to, direction)
                              : HXL3_is_zero_angle(std::cos(each.size)) && run_along(each.to, direction);
  });
  if (!is_known) hold_at_angle(direction, right_angle);
}

void HXL3_held_plane::hold_ahead_of_plane(const HXL3_pla_3d& known, double distance) {
  const bool is_known = std::ranges::any_of(angles_, [&](const held_angle& each) {
    return each.is_parallel() && run_along(each.to, known.normal);
  });
  if (!is_known) hold_at_angle(oriented_like(plane.normal, known.normal), 0.0);
  known_plane_ = known;
  ahead_of_plane_ = distance;
}

void HXL3_held_plane::hold_before_point(const HXL3_vec_3d& point, double distance) {
  add_distance({HXL3_ray_3d(point, {}), distance, false});
}

void HXL3_held_plane::add_distance(const held_distance& held) {
  if (known_plane_) weigh(HXL3_unplaceable_measure);
  // Later distances are compared with the first, which place() uses for the shift.
  if (!distances_.is_empty()) lean(distances_[0], held);
  distances_.add(held);
}

// The second distance tells the angle between the normal and the way from the first.
void HXL3_held_plane::lean(const held_distance& from, const held_distance& to) {
  const HXL3_vec_3d start = beside(from.from, from.is_from_line, to.from.point);
  const HXL3_vec_3d way = beside(to.from, to.is_from_line, start) - start;
  const double rise = to.size - from.size, length_of_way = length(way);
  const double resolution = HXL3_linear_resolution();
  // Lines in the plane may cross.
  const bool is_met_across =
      from.is_from_line && to.is_from_line && !run_along(from.from.direction, to.from.direction);
  // Their two right angles already direct the normal, so whether both distances fit is left to
  // place().
  if (is_met_across) return;
  if (std::abs(rise) > length_of_way + resolution) result_ = HXL3_closed_form::failed;
  if (length_of_way < resolution) return weigh(0.0);
  const HXL3_dir_3d direction = unit(way);
  if (angles_.is_empty()) weigh(length(cross(plane.normal, direction)));
  // Sizes are heights along the normal, so their difference is the way's share in it: for points
  // 10 apart at 2 and 7, the rise is 5 and the angle acos(0.5), or 60 degrees. The clamp takes up
  // an excess within the resolution.
  hold_at_angle(direction, std::acos(std::clamp(rise / length_of_way, -1.0, 1.0)));
}

// Where both are 0 or more, they're sines.
void HXL3_held_plane::weigh(double measure) {
  const double so_far = measure_.value_or(1.0);
  measure_ = std::min(so_far, measure) < 0.0 ? std::min(so_far, measure) : so_far * measure;
}

// --- Where that leaves it ---

HXL3_closed_form HXL3_held_plane::place(HXL3_branch& branch) {
  HXL3_dir_3d& normal = plane.normal;
  if (angles_.size() == 1) {
    HXL3_place_direction_at_angle(normal, angles_[0].to, angles_[0].size);
  } else if (angles_.size() == 2) {
    const auto& [a, a_size] = angles_[0];
    const auto& [b, b_size] = angles_[1];
    const HXL3_freedom_status side = branch.next(HXL3_direction_side(normal, a, b));
    if (HXL3_place_direction_at_two_angles(normal, a, b, a_size, b_size, side) == HXL3_no_placement)
      return HXL3_closed_form::failed;
  }
  // A failure from lean() is returned only after the side was drawn from the branch.
  if (result_ != HXL3_closed_form::placed) return result_;
  if (known_plane_) {
    // Only the missing height is added: at 3 with 5 wanted, the plane moves by 2 and otherwise
    // stays where it is.
    plane.point += (ahead_of_plane_ - known_plane_->height_of(plane.point)) * known_plane_->normal;
    return parallel(normal, known_plane_->normal) ? result_ : HXL3_closed_form::contradiction;
  }
  if (distances_.is_empty()) return result_;
  plane.place_at_distance(distances_[0].from.point, distances_[0].size);
  // Only the first distance set the place, so the others are tested here. One height does for a
  // whole line once it runs along the plane.
  const bool all_hold = std::ranges::all_of(distances_, [&](const held_distance& each) {
    const bool runs_along = !each.is_from_line || perpendicular(each.from.direction, normal);
    return runs_along && HXL3_equal_lengths(plane.height_of(each.from.point), each.size);
  });
  return all_hold ? result_ : HXL3_closed_form::contradiction;
}
