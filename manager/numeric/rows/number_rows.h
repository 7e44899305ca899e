#pragma once

#include <vector>

#include "numeric/rows/matrix_row.h"

class HXL3_cf_node;
class HXL3_e_node;
class HXL3_p_node;
class HXL3_r_node;

// Constraints on numbers alone.

// The radius of a geometry: as it is asked for, or as a variable says.
class HXL3_radius_row final : public HXL3_matrix_row {
 public:
  HXL3_radius_row(HXL3_subdiagram& system, HXL3_r_node& r);
  bool evaluate(HXL3_equation* equations) const override;

 private:
  HXL3_row_number asked_radius(HXL3_r_node& r);

  const HXL3_row_number radius_;
  const HXL3_row_number asked_;
};

// An equation of the application, linear or not. The equation node is asked, so its variables get their
// present values while the row is evaluated.
class HXL3_equation_row final : public HXL3_matrix_row {
 public:
  HXL3_equation_row(HXL3_subdiagram& system, HXL3_e_node& e);
  bool evaluate(HXL3_equation* equations) const override;
  bool is_angle(int) const override { return is_angular_; }

 private:
  struct term {
    HXL3_cf_node* link;
    HXL3_row_number variable;
    double value_of_node = 0.0;
  };
  class present_values;

  const HXL3_e_node& equation_;
  mutable std::vector<term> terms_;
  const bool is_angular_;
};

// A parameter of the place where another dimension ends: held where it is, or equal to that of a group.
class HXL3_parameter_row final : public HXL3_matrix_row {
 public:
  HXL3_parameter_row(HXL3_subdiagram& system, HXL3_d_node& d);
  bool evaluate(HXL3_equation* equations) const override;

 private:
  const HXL3_row_number parameter_;
  const HXL3_row_number asked_;
};

// Two places on one curve or surface that are to have the same parameters, as the application has said it.
class HXL3_equal_parameter_row final : public HXL3_matrix_row {
 public:
  HXL3_equal_parameter_row(HXL3_subdiagram& system, HXL3_d_node& d);
  bool evaluate(HXL3_equation* equations) const override;

 private:
  struct pair {
    HXL3_row_number first, second;
  };
  std::vector<pair> parameters_;
};
