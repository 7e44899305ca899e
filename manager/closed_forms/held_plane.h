#pragma once

#include <optional>

#include "closed_forms/placing_cases.h"
#include "foundation/short_list.h"
#include "values/pla_3d.h"

// A plane that angles and distances to known geometry hold.
//
// One distance says how far ahead the plane lies. Every other one is as good as an angle: from one point to
// another the plane comes nearer by the way between them, times the cosine of its normal with that way. So
// all cases end as two angles and one distance at the most.
class HXL3_held_plane {
 public:
  explicit HXL3_held_plane(const HXL3_pla_3d& now) : plane(now) {}

  // --- What holds it: first the angles, then the distances from planes, lines and points, in that order ---

  void hold(const HXL3_fixed_constraint& constraint, HXL3_branch& branch);
  void hold_at_angle(const HXL3_dir_3d& direction, double angle);
  void hold_across(const HXL3_dir_3d& direction);  // the plane runs along it
  void hold_ahead_of_plane(const HXL3_pla_3d& known, double distance);
  void hold_before_point(const HXL3_vec_3d& point, double distance);  // so far ahead of the plane

  // --- Where that leaves it ---

  HXL3_closed_form place(HXL3_branch& branch);
  double measure() const { return measure_.value_or(HXL3_surely_placeable); }

  HXL3_pla_3d plane;

 private:
  struct held_angle {
    HXL3_dir_3d to;
    double size = 0.0;

    bool is_parallel() const;
  };
  struct held_distance {
    HXL3_ray_3d from;  // a point, or one of a line along which the plane runs
    double size = 0.0;
    bool is_from_line = false;
  };

  void add_distance(const held_distance& held);
  void lean(const held_distance& from, const held_distance& to);
  void weigh(double measure);

  HXL3_short_list<held_angle, 2> angles_;
  HXL3_short_list<held_distance, HXL3_fixed_constraint_list::room> distances_;
  std::optional<HXL3_pla_3d> known_plane_;  // parallel to this one, so far behind it
  double ahead_of_plane_ = 0.0;
  HXL3_closed_form result_ = HXL3_closed_form::placed;
  std::optional<double> measure_;
};
