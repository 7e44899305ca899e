#pragma once

#include "numeric/rows/matrix_row.h"

class HXL3_h_node;

// Dimensions whose ordinary equations would depend on others at the solution: there a second geometry touches
// what a third one touches too. With the third in the equation it says what is left to say.

// The concentricity of a point with a line, or of two lines, that lie in one plane.
class HXL3_planar_concentric_row final : public HXL3_matrix_row {
 public:
  HXL3_planar_concentric_row(HXL3_equation_system& system, HXL3_h_node& end, HXL3_g_node& plane);
  bool evaluate(HXL3_equation* equations) const override;
  bool can_be_redundant(int) const override { return true; }
};

// The distance of two points that lie on one line, measured along it.
class HXL3_pp_on_l_row final : public HXL3_matrix_row {
 public:
  HXL3_pp_on_l_row(HXL3_equation_system& system, HXL3_d_node& d, HXL3_g_node& line);
  bool evaluate(HXL3_equation* equations) const override;
};

// The distance between a line and a point or line that lie in one plane, or that one axis is perpendicular
// to.
class HXL3_planar_l_dist_row final : public HXL3_matrix_row {
 public:
  HXL3_planar_l_dist_row(HXL3_equation_system& system, HXL3_h_node& end, HXL3_g_node& plane_or_axis);
  bool evaluate(HXL3_equation* equations) const override;
  double redundancy_weight() const override { return 0.1; }
};

// A tangency whose place of contact is known by another constraint: a point or line that lies on both
// geometries. Also one of the two constraints that put it there, when the tangency is used for something
// else; then the third geometry is the other end of the tangency. With the contact on a parametric surface,
// that is solved for too.
class HXL3_singular_tangent_row final : public HXL3_matrix_row {
 public:
  HXL3_singular_tangent_row(HXL3_equation_system& system, HXL3_d_node& d, HXL3_g_node& third,
                            bool has_second_equation);
  bool evaluate(HXL3_equation* equations) const override;
  bool can_be_redundant(int) const override { return true; }
};
