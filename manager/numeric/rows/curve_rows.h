#pragma once

#include "numeric/rows/row_place.h"
#include "numeric/rows/target_distance.h"

// Dimensions with help points on curves or circles, and the other end on a curve, line or point. The
// parameters of the help points are unknowns, with an equation for each. Surfaces that are measured at their
// edge count as curves.

// A distance. It is perpendicular to each curve, but at an end of the curve.
class HXL3_curve_distance_row final : public HXL3_matrix_row {
 public:
  HXL3_curve_distance_row(HXL3_subdiagram& system, HXL3_d_node& d);
  bool evaluate(HXL3_equation* equations) const override;

 private:
  const HXL3_row_place first_;
  const HXL3_row_place second_;
  const HXL3_target_distance target_;
  const bool is_distance_;  // it may end at the end of a curve, where a contact can't be
};

// The coordinates by which two help points are compared. Where one slides along a line, only those across it
// count.
int HXL3_meeting_coordinate_count(const HXL3_d_node& d);

// A common point, by its coordinates, since a distance of 0 has no derivative. A common tangent takes two
// more equations.
class HXL3_curve_meeting_row final : public HXL3_matrix_row {
 public:
  HXL3_curve_meeting_row(HXL3_subdiagram& system, HXL3_d_node& d, bool is_tangent);
  bool evaluate(HXL3_equation* equations) const override;
  bool is_angle(int equation) const override { return is_tangent_ && equation >= equation_count() - 2; }

 private:
  double flexible_speed(const HXL3_located_place& frame, const HXL3_located_place& other) const;

  const HXL3_row_place frame_;  // the end whose axes are used: a line, if there is one
  const HXL3_row_place other_;
  const bool is_tangent_;
  const bool can_frame_bend_, can_other_bend_;
  int across_ = 0;  // the axis that is most perpendicular to the tangent
  double first_speed_;
};
