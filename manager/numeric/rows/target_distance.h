#pragma once

#include "model/dimension_value.h"
#include "numeric/rows/matrix_row.h"

// The target distance between centres and axes. A target between boundaries becomes that by the radii, which
// may be unknowns, as the target may be.
class HXL3_target_distance {
 public:
  HXL3_target_distance(const HXL3_required_distance& required, HXL3_row_value value, HXL3_row_value radius1,
                       HXL3_row_value radius2)
      : required_(required), value_(value), radius1_(radius1), radius2_(radius2) {}

  double value() const { return required_.value(value_.value(), radius1_.value(), radius2_.value()); }
  // Adds the derivatives, given the one with respect to the distance.
  void change(HXL3_equation& equation, double derivative) const {
    equation.change(value_, derivative * required_.target);
    equation.change(radius1_, derivative * required_.radius1);
    equation.change(radius2_, derivative * required_.radius2);
  }

 private:
  HXL3_required_distance required_;
  HXL3_row_value value_;
  HXL3_row_value radius1_;
  HXL3_row_value radius2_;
};
