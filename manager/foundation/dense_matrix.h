/*
 * Keeps the elements in one contiguous vector, row after row, so that a row can be handed to loops
 * over plain arrays. A new matrix is all zeros, and indices aren't checked.
 */
#pragma once

#include "foundation/dense_vector.h"

// A matrix whose dimensions are known only at run time, stored row by row.
class HXL3_dense_matrix {
 public:
  HXL3_dense_matrix() = default;
  // Widened before the product, which could overflow an int.
  HXL3_dense_matrix(int rows, int cols) : elements(std::size_t(rows) * cols), rows_(rows), cols_(cols) {}

  int rows() const { return rows_; }
  int cols() const { return cols_; }
  double& at(int i, int j) { return row(i)[j]; }
  const double& at(int i, int j) const { return row(i)[j]; }
  // With 4 columns, row 2 starts at element 8, and at(2, 3) is element 11.
  double* row(int i) { return data() + std::size_t(i) * cols_; }
  const double* row(int i) const { return data() + std::size_t(i) * cols_; }
  double* data() { return elements.data(); }
  const double* data() const { return elements.data(); }

  HXL3_dense_matrix transpose() const {
    HXL3_dense_matrix result(cols_, rows_);
    for (int i = 0; i < rows_; ++i)
      for (int j = 0; j < cols_; ++j) result.at(j, i) = at(i, j);
    return result;
  }

 private:
  HXL3_dense_vector elements;
  int rows_ = 0;
  int cols_ = 0;
};
