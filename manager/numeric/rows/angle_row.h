#pragma once

#include "numeric/rows/matrix_row.h"

// An angle between two directions, or that they are parallel: then two equations say how far the second leans
// out of the first, and it matters whether they have one sense or opposite ones (same_geometry_mark).
class HXL3_angle_row final : public HXL3_matrix_row {
 public:
  HXL3_angle_row(HXL3_equation_system& system, HXL3_d_node& d);
  bool evaluate(HXL3_equation* equations) const override;
  bool is_angle(int) const override { return true; }
};

// An angle that is counted through a full turn, about an axis. The axis is that of the dimension, or geometry
// of the group that is parallel to it and maybe looks the other way.
class HXL3_planar_angle_row final : public HXL3_matrix_row {
 public:
  HXL3_planar_angle_row(HXL3_equation_system& system, HXL3_d_node& d, HXL3_g_node& axis);
  bool evaluate(HXL3_equation* equations) const override;
  bool is_angle(int) const override { return true; }
};
