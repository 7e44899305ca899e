#pragma once

#include "numeric/rows/asked_distance.h"
#include "numeric/rows/row_place.h"

// Dimensions that end at places on curves or circles, and at the other end on a curve, a line or a point. The
// parameters of the places are solved for too, by as many further equations. Surfaces that are measured at
// their edge count as curves.

// The distance. At each place it is perpendicular to the curve, but for an end beyond which it leads.
class HXL3_curve_distance_row final : public HXL3_matrix_row {
 public:
  HXL3_curve_distance_row(HXL3_subdiagram& system, HXL3_d_node& d);
  bool evaluate(HXL3_equation* equations) const override;

 private:
  const HXL3_row_place first_;
  const HXL3_row_place second_;
  const HXL3_asked_distance asked_;
  const bool is_distance_;  // that may end at the end of a curve, unlike a contact
};

// By how many coordinates two places meet: where one slides along a line, only across that.
int HXL3_meeting_coordinate_count(const HXL3_d_node& d);

// Both have a point in common, by its coordinates: a distance couldn't tell where to go once it is zero. With
// the tangent in common too, two more equations compare the directions.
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
  int across_ = 0;  // an axis that doesn't run along the tangent there
  double first_speed_;
};
