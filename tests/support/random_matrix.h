#pragma once

#include <random>

#include "foundation/dense_matrix.h"

// Elements between -1 and 1, the same in every run.
inline HXL3_dense_matrix random_matrix(int rows, int cols) {
  std::mt19937 engine(1000 * rows + cols);
  HXL3_dense_matrix result(rows, cols);
  for (int i = 0; i < rows; ++i)
    for (int j = 0; j < cols; ++j) result.at(i, j) = std::uniform_real_distribution(-1.0, 1.0)(engine);
  return result;
}
inline HXL3_dense_vector random_vector(int size) { return {random_matrix(size, 1).data(), size}; }
