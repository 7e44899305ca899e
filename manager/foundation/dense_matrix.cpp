#include "foundation/dense_matrix.h"

#include <cmath>

HXL3_dense_matrix::HXL3_dense_matrix(const double* source, int rows, int cols, int stride)
    : HXL3_dense_matrix(rows, cols) {
  for (int i = 0; i < rows; ++i) std::copy_n(source + std::size_t(i) * stride, cols, row(i));
}

void HXL3_dense_matrix::add_block(const HXL3_dense_matrix& block, int i, int j) {
  if (i < 0 || j < 0 || i > rows_ - block.rows_ || j > cols_ - block.cols_) return;
  for (int k = 0; k < block.rows_; ++k) HXL3_add_scaled(row(i + k) + j, 1, block.row(k), block.cols_);
}

HXL3_dense_matrix HXL3_dense_matrix::transpose() const {
  HXL3_dense_matrix result(cols_, rows_);
  for (int i = 0; i < rows_; ++i)
    for (int j = 0; j < cols_; ++j) result.at(j, i) = at(i, j);
  return result;
}

HXL3_dense_vector operator*(const HXL3_dense_matrix& m, const HXL3_dense_vector& v) {
  HXL3_dense_vector result(m.rows_);
  for (int i = 0; i < m.rows_; ++i) result.at(i) = HXL3_dot(m.row(i), v.data(), m.cols_);
  return result;
}
