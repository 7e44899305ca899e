#pragma once

#include "model/dimension_value.h"
#include "numeric/rows/matrix_row.h"

// The distance that a dimension asks for between centres and axes. What is asked between boundaries becomes
// that by way of the radii, which may be solved for, as the asked value may be.
class HXL3_asked_distance {
 public:
  HXL3_asked_distance(const HXL3_required_distance& required, HXL3_row_number value, HXL3_row_number radius1,
                      HXL3_row_number radius2)
      : required_(required), value_(value), radius1_(radius1), radius2_(radius2) {}

  double value() const { return required_.value(value_.value(), radius1_.value(), radius2_.value()); }
  // The derivative with respect to the distance.
  void change(HXL3_equation& equation, double derivative) const {
    equation.change(value_, derivative * required_.asked);
    equation.change(radius1_, derivative * required_.radius1);
    equation.change(radius2_, derivative * required_.radius2);
  }

 private:
  HXL3_required_distance required_;
  HXL3_row_number value_;
  HXL3_row_number radius1_;
  HXL3_row_number radius2_;
};
