#pragma once

#include <utility>
#include <vector>

#include "numeric/rows/matrix_row.h"

class HXL3_cf_node;
class HXL3_e_node;
class HXL3_p_node;
class HXL3_r_node;

// Equations between scalar unknowns.

// Two equal radii, or one with a constant or a variable as its target.
class HXL3_radius_row final : public HXL3_matrix_row {
 public:
  HXL3_radius_row(HXL3_subdiagram& system, HXL3_r_node& r);
  HXL3_radius_row(HXL3_subdiagram& system, HXL3_d_node& d);
  bool evaluate(HXL3_equation* equations) const override;

 private:
  const HXL3_row_value first_, second_;
};

// An equation of the application, linear or not.
class HXL3_equation_row final : public HXL3_matrix_row {
 public:
  HXL3_equation_row(HXL3_subdiagram& system, HXL3_e_node& e);
  bool evaluate(HXL3_equation* equations) const override;
  bool is_angle(int) const override { return is_angular_; }

 private:
  struct term {
    HXL3_cf_node* link;
    HXL3_row_value variable;
    double value_of_node = 0.0;
  };
  class present_values;

  const HXL3_e_node& equation_;
  mutable std::vector<term> terms_;
  const bool is_angular_;
};

// Equal parameters of two help points, or one that stays as it is.
class HXL3_parameter_row final : public HXL3_matrix_row {
 public:
  HXL3_parameter_row(HXL3_subdiagram& system, HXL3_d_node& d);
  bool evaluate(HXL3_equation* equations) const override;

 private:
  std::vector<std::pair<HXL3_row_value, HXL3_row_value>> parameters_;
};
