#pragma once

#include "numeric/rows/matrix_row.h"

class HXL3_e_node;
class HXL3_r_node;

// Constraints on numbers alone.

// The radius of a geometry: as it is asked for, as a variable says, or that of its equal-radius group.
class HXL3_radius_row final : public HXL3_matrix_row {
 public:
  HXL3_radius_row(HXL3_equation_system& system, HXL3_r_node& r);
  bool evaluate(HXL3_equation* equations) const override;
};

// An equation of the application, linear or not. The nodes of the variables have their present values while
// rows are evaluated, so the equation node can be asked for its residual and derivatives.
class HXL3_equation_row final : public HXL3_matrix_row {
 public:
  HXL3_equation_row(HXL3_equation_system& system, HXL3_e_node& e);
  bool evaluate(HXL3_equation* equations) const override;
  bool is_angle(int) const override;  // when all of its variables are angles
};

// A parameter of the place where another dimension ends: held where it is, or equal to that of a group.
class HXL3_parameter_row final : public HXL3_matrix_row {
 public:
  HXL3_parameter_row(HXL3_equation_system& system, HXL3_d_node& d);
  bool evaluate(HXL3_equation* equations) const override;
};
