#pragma once

#include "numeric/rows/matrix_row.h"

// Whether a dimension requires opposite directions of its ends: as the application specifies, otherwise as
// they are.
bool HXL3_shall_be_opposite(const HXL3_d_node& d);
bool HXL3_shall_be_opposite(const HXL3_d_node& d, const HXL3_dir_3d& now1, const HXL3_dir_3d& now2);

// The angle between two directions.
class HXL3_angle_row final : public HXL3_pair_row {
 public:
  HXL3_angle_row(HXL3_subdiagram& system, HXL3_d_node& d);  // with its target value
  HXL3_angle_row(HXL3_subdiagram& system, HXL3_d_node& d, double angle);
  bool evaluate(HXL3_equation* equations) const override;
  bool is_angle(int) const override { return true; }

 private:
  const HXL3_row_value target_;
  const double offset_;
  const HXL3_vec_3d opening_{};  // axis about which parallel directions have opened last
};

// Two parallel directions, of the same sense or opposite.
class HXL3_parallel_row final : public HXL3_pair_row {
 public:
  HXL3_parallel_row(HXL3_subdiagram& system, HXL3_d_node& d);
  HXL3_parallel_row(HXL3_subdiagram& system, HXL3_d_node& d, bool is_opposite);
  bool evaluate(HXL3_equation* equations) const override;
  bool is_angle(int) const override { return true; }

 private:
  const bool is_opposite_;
};

// Two parallel axes at a distance, or of tangent surfaces, that no constraint holds parallel. The distance is
// satisfied as long as they are parallel, but not after a rotation that makes them intersect. This equation
// excludes that rotation.
class HXL3_side_by_side_row final : public HXL3_pair_row {
 public:
  static bool states(const HXL3_d_node& d);
  HXL3_side_by_side_row(HXL3_subdiagram& system, HXL3_d_node& d);
  bool evaluate(HXL3_equation* equations) const override;
  bool is_angle(int) const override { return true; }

 private:
  const bool is_opposite_;
};

// A signed angle about an axis: the axis of the dimension, or parallel geometry of the subdiagram, which may
// have the opposite sense. With `lie_across`, both ends also have to be perpendicular to the axis.
class HXL3_planar_angle_row final : public HXL3_pair_row {
 public:
  HXL3_planar_angle_row(HXL3_subdiagram& system, HXL3_d_node& d, HXL3_g_node& axis, bool lie_across);
  bool evaluate(HXL3_equation* equations) const override;
  bool is_angle(int) const override { return true; }

 private:
  const HXL3_row_end axis_;
  const HXL3_row_value target_;
  const double offset_;
  const bool is_axis_reversed_;
};
