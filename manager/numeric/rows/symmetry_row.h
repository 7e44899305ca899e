#pragma once

#include "numeric/rows/matrix_row.h"

class HXL3_star_d_node;

// Two geometries that a plane mirrors onto one another: one row for all arms of the star, stating what the
// star still asks for.
class HXL3_symmetry_row final : public HXL3_matrix_row {
 public:
  HXL3_symmetry_row(HXL3_equation_system& system, HXL3_star_d_node& arm);
  bool evaluate(HXL3_equation* equations) const override;
  bool is_angle(int equation) const override;
};
