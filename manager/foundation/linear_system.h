#pragma once

#include <memory>

#include "foundation/work_array.h"

// A square system A x = -b: b is a residual and x the correction that takes it to zero.
class HXL3_LINEAR_SYSTEM {
 public:
  virtual ~HXL3_LINEAR_SYSTEM() = default;

  // A is given row by row; the arrays stay the caller's.
  void set(const double* matrix, const double* residual, double* correction) {
    a = matrix;
    b = residual;
    x = correction;
  }
  // False, and x untouched, when the matrix is singular or not made of numbers.
  virtual bool solve() = 0;

 protected:
  const double* a = nullptr;
  const double* b = nullptr;
  double* x = nullptr;
};

class HXL3_LINEAR_SYSTEM_1x1 : public HXL3_LINEAR_SYSTEM {
 public:
  bool solve() override;
};

class HXL3_LINEAR_SYSTEM_2x2 : public HXL3_LINEAR_SYSTEM {
 public:
  bool solve() override;
};

class HXL3_LINEAR_SYSTEM_nxn : public HXL3_LINEAR_SYSTEM {
 public:
  explicit HXL3_LINEAR_SYSTEM_nxn(int order) : n(order), elements(n * (n + 1)), rows(n), solution(n) {}
  bool solve() override;

 private:
  static constexpr int inline_order = 10;
  static constexpr int inline_elements = inline_order * (inline_order + 1);

  // A row of A with the right-hand side as its last element, and the inverse of its largest element.
  struct scaled_row {
    double* element;
    double inverse_scale;
  };

  bool copy_rows();
  bool eliminate();
  void substitute_back();  // into the solution

  int n;
  HXL3_work_array<double, inline_elements> elements;
  HXL3_work_array<scaled_row, inline_order> rows;
  HXL3_work_array<double, inline_order> solution;
};

std::unique_ptr<HXL3_LINEAR_SYSTEM> HXL3_new_linear_system(int order);

// The shortest x with A x = -b, for a matrix given row by row. False, and x untouched, when rows depend on
// each other, as they always do when there are more of them than columns.
bool HXL3_solve_min_norm(int rows, int cols, const double* a, const double* b, double* x);
