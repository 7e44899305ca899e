#pragma once

#include "numeric/rows/matrix_row.h"

// A distance-like dimension that ends at places on curves, circles, sweeps or surfaces. The parameters of the
// places are solved for too. Further equations say that the places face each other, one for each parameter:
// the gap between them is perpendicular to the curve or surface. They must still say so when the gap has
// closed, so some of them compare directions instead.
class HXL3_parametric_row final : public HXL3_matrix_row {
 public:
  HXL3_parametric_row(HXL3_equation_system& system, HXL3_d_node& d);
  bool evaluate(HXL3_equation* equations) const override;
  bool is_angle(int equation) const override;
};
