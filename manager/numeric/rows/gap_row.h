#pragma once

#include "numeric/rows/matrix_row.h"
#include "values/nearest_places.h"

// A distance that ends where its geometries are nearest. There the gap grows by what one of them moves along
// it, so that no parameters of the places have to be solved for: they are found wherever the geometries are.
class HXL3_gap_row final : public HXL3_matrix_row {
 public:
  static bool states(const HXL3_d_node& d);

  HXL3_gap_row(HXL3_equation_system& system, HXL3_d_node& d);
  bool evaluate(HXL3_equation* equations) const override;

 private:
  const HXL3_row_end first_;
  const HXL3_row_end second_;
  const HXL3_row_number radius1_;
  const HXL3_row_number radius2_;
  const HXL3_row_number asked_;
  mutable HXL3_moving_pair pair_;
};
