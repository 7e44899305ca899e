#pragma once

#include "numeric/rows/matrix_row.h"

// Two geometries that a plane mirrors onto one another. The mirror image of the first is compared with the
// second, in the frame of that: first the directions, then the positions.
class HXL3_symmetry_row final : public HXL3_matrix_row {
 public:
  HXL3_symmetry_row(HXL3_subdiagram& system, HXL3_d_node& symmetry);
  // Whether the image of the one shall look the other way than the other one.
  static bool shall_be_opposite(const HXL3_d_node& symmetry);
  bool evaluate(HXL3_equation* equations) const override;
  bool is_angle(int equation) const override { return equation < direction_count_; }

 private:
  const HXL3_row_end first_;
  const HXL3_row_end second_;
  const HXL3_row_end plane_;
  const int direction_count_;
  const bool is_opposite_;  // the image looks the other way than the second
};
