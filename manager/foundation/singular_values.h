#pragma once

#include "foundation/dense_matrix.h"

// A matrix as the sum over k of values[k] * left[k] * right[k]^T, the largest value first. The vectors are
// unit vectors, perpendicular to each other, and stand in rows.
struct HXL3_svd {
  HXL3_dense_vector values;
  HXL3_dense_matrix left;
  HXL3_dense_matrix right;
};

// As many as the shorter side of the matrix is long. False when that is not made of numbers. The vectors take
// most of the time; left out, they are undefined.
bool HXL3_svd_decompose(const HXL3_dense_matrix& m, HXL3_svd& svd, bool with_vectors = true);

// The shortest x that brings M x closest to -b. Directions whose singular value is 0 are left out.
HXL3_dense_vector HXL3_svd_back_substitute(const HXL3_svd& svd, const HXL3_dense_vector& b);

// A wide gap in the singular values separates the directions that a matrix reaches from the others.
inline constexpr double HXL3_wide_gap = 5000.0;
// 0 when the matrix is zero or not made of numbers.
int HXL3_svd_rank_analysis(const HXL3_dense_matrix& m);

// The square root of a^2 + b^2. The squares never overflow, and unlike std::hypot it rounds the same
// everywhere.
double HXL3_hypot(double a, double b);
