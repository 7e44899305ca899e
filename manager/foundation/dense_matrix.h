#pragma once

#include "foundation/dense_vector.h"

// A matrix whose dimensions are known only at run time, stored row by row. The operands of an operator fit
// each other; the named members that take over a part of another matrix do nothing when it does not fit.
class HXL3_dense_matrix {
 public:
  HXL3_dense_matrix() = default;
  HXL3_dense_matrix(int rows, int cols) : elements(std::size_t(rows) * cols), rows_(rows), cols_(cols) {}

  int rows() const { return rows_; }
  int cols() const { return cols_; }
  double& at(int i, int j) { return row(i)[j]; }
  const double& at(int i, int j) const { return row(i)[j]; }
  double* row(int i) { return data() + std::size_t(i) * cols_; }
  const double* row(int i) const { return data() + std::size_t(i) * cols_; }
  double* data() { return elements.data(); }
  const double* data() const { return elements.data(); }

  HXL3_dense_matrix& operator-=(const HXL3_dense_matrix& other) {
    if (has_dimensions_of(other)) elements -= other.elements;
    return *this;
  }
  HXL3_dense_matrix transpose() const;

  friend HXL3_dense_matrix operator-(HXL3_dense_matrix a, const HXL3_dense_matrix& b) { return a -= b; }
  friend HXL3_dense_vector operator*(const HXL3_dense_matrix& m, const HXL3_dense_vector& v);

 private:
  bool has_dimensions_of(const HXL3_dense_matrix& other) const {
    return rows_ == other.rows_ && cols_ == other.cols_;
  }

  HXL3_dense_vector elements;
  int rows_ = 0;
  int cols_ = 0;
};
