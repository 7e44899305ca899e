#pragma once

#include "numeric/rows/matrix_row.h"

// A distance between centres, axes and planes, or their coincidence, with as many equations as the dimension
// takes freedoms. (Where it ends at a place on a curve, a circle or a surface: parametric_row.h.)
//
// A distance pushes the ends apart along the direction in which it is measured, at the places between which
// it is: that is all that its derivatives are.
//
// What is asked between boundaries is a distance between centres, which depends on the radii:
// third * (asked - end1 * radius1 + end2 * radius2), by the signs of the position code. The sides on which
// the ends lie are those of HXL3_d_node::alignment_code_for: a signed distance, so that the iteration doesn't
// end on the other side.
class HXL3_dimension_row final : public HXL3_matrix_row {
 public:
  HXL3_dimension_row(HXL3_equation_system& system, HXL3_d_node& d);
  bool evaluate(HXL3_equation* equations) const override;

 private:
  const HXL3_row_end first_;
  const HXL3_row_end second_;
  const HXL3_row_number asked_;
};

// Two circles of one centre whose boundaries meet.
class HXL3_circle_boundary_row final : public HXL3_matrix_row {
 public:
  HXL3_circle_boundary_row(HXL3_equation_system& system, HXL3_d_node& d);
  bool evaluate(HXL3_equation* equations) const override;
};
