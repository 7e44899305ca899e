/*
 * Supplies repeatable random matrices and the plain arithmetic for checking results on them.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <random>

#include "foundation/dense_matrix.h"

// Elements between -1 and 1, the same in every run.
inline HXL3_dense_matrix random_matrix(int rows, int cols) {
  // The size alone gives the seed, 3004 for 3 by 4, so two matrices of one size are equal.
  std::mt19937 engine(1000 * rows + cols);
  HXL3_dense_matrix result(rows, cols);
  for (int i = 0; i < rows; ++i)
    for (int j = 0; j < cols; ++j) result.at(i, j) = std::uniform_real_distribution(-1.0, 1.0)(engine);
  return result;
}

inline HXL3_dense_matrix operator*(const HXL3_dense_matrix& a, const HXL3_dense_matrix& b) {
  HXL3_dense_matrix result(a.rows(), b.cols());
  // Adds up in place and so relies on a new matrix holding zeros. a needs as many columns as b has
  // rows; this isn't checked.
  for (int i = 0; i < a.rows(); ++i)
    for (int k = 0; k < a.cols(); ++k)
      for (int j = 0; j < b.cols(); ++j) result.at(i, j) += a.at(i, k) * b.at(k, j);
  return result;
}

inline HXL3_dense_matrix operator-(HXL3_dense_matrix a, const HXL3_dense_matrix& b) {
  for (int i = 0; i < a.rows() * a.cols(); ++i) a.data()[i] -= b.data()[i];
  return a;
}

// An empty matrix gives 0.
inline double largest_magnitude(const HXL3_dense_matrix& m) {
  double largest = 0.0;
  for (int i = 0; i < m.rows() * m.cols(); ++i) largest = std::max(largest, std::abs(m.data()[i]));
  return largest;
}
