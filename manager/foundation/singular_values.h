#pragma once

#include "foundation/dense_matrix.h"

// The singular value decomposition: the sum over k of values[k] * left[k] * right[k]^T, the largest value
// first. The singular vectors are orthonormal rows.
struct HXL3_svd {
  HXL3_dense_vector values;
  HXL3_dense_matrix left;
  HXL3_dense_matrix right;
};

// There are as many values as the matrix has rows or columns, whichever is less. False for a matrix with NaN
// or infinite elements. Most of the time goes into the vectors. Without them, `left` and `right` are
// undefined.
bool HXL3_svd_decompose(const HXL3_dense_matrix& m, HXL3_svd& svd, bool with_vectors = true);

// The shortest least-squares solution of M x = -b (by the pseudoinverse).
HXL3_dense_vector HXL3_svd_back_substitute(const HXL3_svd& svd, const HXL3_dense_vector& b);

// The numerical rank: the number of singular values before the last gap with this ratio. It lies between the
// ratios of independent equations, up to the inverse of HXL3_nearly_parallel, and those that rounding leaves.
// 0 for a matrix that is zero or has elements that aren't finite.
inline constexpr double HXL3_wide_gap = 5000.0;
int HXL3_svd_rank_analysis(const HXL3_dense_matrix& m);

// The square root of a^2 + b^2 without overflow. Unlike std::hypot, it gives the same result on all
// platforms.
double HXL3_hypot(double a, double b);
