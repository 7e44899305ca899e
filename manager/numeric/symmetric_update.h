#pragma once

#include <cstddef>

// Subtracts R Rᵀ from a symmetric matrix (a rank-k update), where R has some columns of the factor. That is
// most of the work of a Cholesky factorisation. Above the diagonal, the result is undefined.
struct HXL3_symmetric_update {
  double* target;  // the diagonal entry of its first column
  std::size_t target_height;
  int size, columns;  // rows and columns of the target. It may have fewer columns than rows
  const double* rows;
  std::size_t height;  // of R
  int count;           // columns of R

  void subtract() const;
};
