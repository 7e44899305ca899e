#pragma once

#include <optional>

#include "closed_forms/point_on_surfaces.h"
#include "foundation/short_list.h"

// A line that angles and distances to known geometry hold, or the axis of what has one.
//
// Seen along its direction, a line is a point. So the angles direct it, and then the distances place that
// point (point_on_surfaces.h).
//
// Some distances can only be kept together by lines of certain directions. They say as much as an angle, and
// are traded for it: a line through a point keeps its distance from another one by its angle to the line
// through both. So all cases end as two angles and two distances at the most.
class HXL3_held_line {
 public:
  explicit HXL3_held_line(const HXL3_ray_3d& now) : line(now) {}

  // --- What holds it ---

  void hold(const HXL3_fixed_constraint& constraint);
  void hold_at_angle(const HXL3_dir_3d& direction, double angle) { angles_.add({direction, angle}); }
  void hold_along(const HXL3_dir_3d& direction, HXL3_branch& branch) {  // in either sense
    hold_at_angle(oriented(branch.next(HXL3_is_turned(dot(line.direction, direction))), direction), 0.0);
  }
  void hold_on_point(const HXL3_vec_3d& point) { add({HXL3_g_node_type::point, {point, {}}}); }
  void hold_in_plane(const HXL3_pla_3d& plane) {
    add({HXL3_g_node_type::plane, {plane.point, plane.normal}});
  }
  void keep_direction() { keeps_direction_ = true; }  // as far as the angles leave it

  // --- Where that leaves it ---

  HXL3_closed_form place(HXL3_branch& branch);
  double measure() const { return measure_.value_or(HXL3_surely_placeable); }  // of that place

  HXL3_ray_3d line;

 private:
  struct held_angle {
    HXL3_dir_3d to;
    double size = 0.0;
  };
  struct held_distance {
    held_distance() = default;
    held_distance(HXL3_g_node_type kind, const HXL3_ray_3d& place, double distance = 0.0,
                  const HXL3_fixed_constraint* asked = nullptr)
        : from(kind), known(place), size(distance), constraint(asked) {}

    bool is_from_point() const { return from == HXL3_g_node_type::point; }
    bool is_from_line() const { return from == HXL3_g_node_type::line; }
    bool is_from_plane() const { return from == HXL3_g_node_type::plane; }
    bool is_zero() const { return HXL3_is_zero_length(size); }
    bool is_touched() const { return is_from_point() && is_zero(); }
    bool is_coincidence() const { return constraint && constraint->is_reference_coincidence(); }
    bool is_kept_by(const HXL3_ray_3d& placed) const;
    HXL3_pla_3d plane() const { return {known.point + size * known.direction, known.direction}; }

    HXL3_g_node_type from = HXL3_g_node_type::point;  // or a line or plane
    HXL3_ray_3d known;                                // with the normal of a plane as direction
    double size = 0.0;  // ahead of a plane, or of a line that isn't parallel along their normal
    std::optional<HXL3_dir_3d> normal;  // the common normal of both lines, where it is settled
    const HXL3_fixed_constraint* constraint = nullptr;
  };

  void add(const held_distance& held);
  void place_by_all(HXL3_branch& branch);
  void choose_sides(HXL3_branch& branch);
  void check(bool can_be_met);
  void weigh(double measure);

  // --- The direction, and the place across it ---

  static bool run_along(const HXL3_dir_3d& a, const HXL3_dir_3d& b) {
    return parallel(a, b);
  }
  bool can_turn() const;
  void turn(HXL3_branch* branch);
  HXL3_vec_3d nearest_to_known(const HXL3_dir_3d& turned) const;
  HXL3_dir_3d normal_of(const held_distance& from_line) const;
  HXL3_offset_surface surface_of(const held_distance& held) const;
  void weigh_place();
  void move_across(HXL3_branch& branch);
  void place_on(std::span<const HXL3_offset_surface> surfaces, HXL3_branch& branch);

  // --- Distances that say something about the direction (held_line_direction.cpp) ---

  bool trade_distance(HXL3_branch& branch);
  void lie_along_line(const held_distance& from_line, HXL3_branch& branch);
  void lie_along_plane(const HXL3_dir_3d& normal);
  void lie_beside(held_distance& from_line, const HXL3_vec_3d& point, double ahead, HXL3_branch* branch);
  void slant(const HXL3_vec_3d& from, const HXL3_vec_3d& to, double across, HXL3_branch* branch);
  void make_room();

  void use_third_distance(HXL3_branch& branch);
  void pass_beside_point(HXL3_branch& branch);
  void circle_until_met(const held_distance& from_line, const HXL3_vec_3d& passed, const HXL3_ray_3d& met,
                        HXL3_branch& branch);
  void enter_plane();
  void meet_in_plane();
  void touch_in_plane(HXL3_branch& branch);

  HXL3_short_list<held_angle, 2> angles_;
  HXL3_short_list<held_distance, 3> distances_;  // first from planes, then from lines, last from points
  bool keeps_direction_ = false;
  HXL3_closed_form result_ = HXL3_closed_form::placed;
  std::optional<double> measure_;
};
