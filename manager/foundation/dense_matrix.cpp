/*
 * Transposes a matrix, and multiplies one by a vector with a dot product for each row.
 */
#include "foundation/dense_matrix.h"

HXL3_dense_matrix HXL3_dense_matrix::transpose() const {
  HXL3_dense_matrix result(cols_, rows_);
  for (int i = 0; i < rows_; ++i)
    for (int j = 0; j < cols_; ++j) result.at(j, i) = at(i, j);
  return result;
}

HXL3_dense_vector operator*(const HXL3_dense_matrix& m, const HXL3_dense_vector& v) {
  HXL3_dense_vector result(m.rows_);
  // The columns set the length, so v needs at least as many elements.
  for (int i = 0; i < m.rows_; ++i) result.at(i) = HXL3_dot(m.row(i), v.data(), m.cols_);
  return result;
}
