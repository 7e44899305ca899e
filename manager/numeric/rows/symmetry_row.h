#pragma once

#include "numeric/rows/matrix_row.h"

// Two geometries that are mirror images of each other. The image of the first is compared with the second, in
// its frame: first the directions, then the positions.
class HXL3_symmetry_row final : public HXL3_pair_row {
 public:
  HXL3_symmetry_row(HXL3_subdiagram& system, HXL3_d_node& symmetry);
  // Whether the direction of the image is opposite to that of the second.
  static bool shall_be_opposite(const HXL3_d_node& symmetry);
  bool evaluate(HXL3_equation* equations) const override;
  bool is_angle(int equation) const override { return equation < direction_count_; }

 private:
  const HXL3_row_end plane_;
  const int direction_count_;
  const bool is_opposite_;
};
