#pragma once

#include "numeric/rows/matrix_row.h"

// Of a dimension that makes the directions of its ends parallel: as is asked for, or else as they are.
bool HXL3_shall_be_opposite(const HXL3_d_node& d);
bool HXL3_shall_be_opposite(const HXL3_d_node& d, const HXL3_dir_3d& now1, const HXL3_dir_3d& now2);

// The angle between two directions.
class HXL3_angle_row final : public HXL3_matrix_row {
 public:
  HXL3_angle_row(HXL3_subdiagram& system, HXL3_d_node& d);  // that it asks for
  HXL3_angle_row(HXL3_subdiagram& system, HXL3_d_node& d, double angle);
  bool evaluate(HXL3_equation* equations) const override;
  bool is_angle(int) const override { return true; }

 private:
  const HXL3_row_end first_;
  const HXL3_row_end second_;
  const HXL3_row_number asked_;
  const double offset_;
  const HXL3_vec_3d opening_{};  // about which parallel directions open, if it is known
};

// Two directions that are parallel, in one sense or in opposite ones.
class HXL3_parallel_row final : public HXL3_matrix_row {
 public:
  HXL3_parallel_row(HXL3_subdiagram& system, HXL3_d_node& d);
  HXL3_parallel_row(HXL3_subdiagram& system, HXL3_d_node& d, bool is_opposite);
  bool evaluate(HXL3_equation* equations) const override;
  bool is_angle(int) const override { return true; }

 private:
  const HXL3_row_end first_;
  const HXL3_row_end second_;
  const bool is_opposite_;
};

// Two parallel axes at a distance, or of surfaces that touch, which nothing holds parallel. As soon as one
// leans towards the other they meet, unless it also leans beside it. So it can't do only that.
class HXL3_side_by_side_row final : public HXL3_matrix_row {
 public:
  static bool states(const HXL3_d_node& d);
  HXL3_side_by_side_row(HXL3_subdiagram& system, HXL3_d_node& d);
  bool evaluate(HXL3_equation* equations) const override;
  bool is_angle(int) const override { return true; }

 private:
  const HXL3_row_end first_;
  const HXL3_row_end second_;
  const bool is_opposite_;
};

// An angle that is counted through a full turn, about an axis. The axis is that of the dimension, or geometry
// of the group that is parallel to it and maybe looks the other way. It may also say that both ends lie
// across the axis.
class HXL3_planar_angle_row final : public HXL3_matrix_row {
 public:
  HXL3_planar_angle_row(HXL3_subdiagram& system, HXL3_d_node& d, HXL3_g_node& axis, bool lie_across);
  bool evaluate(HXL3_equation* equations) const override;
  bool is_angle(int) const override { return true; }

 private:
  const HXL3_row_end first_;
  const HXL3_row_end second_;
  const HXL3_row_end axis_;
  const HXL3_row_number asked_;
  const double offset_;
  const bool is_axis_reversed_;
};
