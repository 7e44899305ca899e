#pragma once

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>

// The inner loops of the dense solvers, on contiguous doubles. They are written so that compilers vectorise
// them.

inline double HXL3_dot(const double* a, const double* b, int size) {
  double sum[4] = {};
  int i = 0;
  for (; i + 4 <= size; i += 4)
    for (int lane = 0; lane < 4; ++lane) sum[lane] += a[i + lane] * b[i + lane];
  for (; i < size; ++i) sum[0] += a[i] * b[i];
  return (sum[0] + sum[1]) + (sum[2] + sum[3]);
}

inline void HXL3_add_scaled(double* sum, double factor, const double* term, int size) {
  for (int i = 0; i < size; ++i) sum[i] += factor * term[i];
}

inline double dot(std::span<const double> a, std::span<const double> b) {
  return HXL3_dot(a.data(), b.data(), static_cast<int>(a.size()));
}
inline double length(std::span<const double> v) { return std::sqrt(dot(v, v)); }
inline void add_scaled(std::span<double> sum, double factor, std::span<const double> term) {
  HXL3_add_scaled(sum.data(), factor, term.data(), static_cast<int>(sum.size()));
}

// A Householder reflection I - v v^T is stored as its vector v, of squared length 2, or 0 for the identity.
inline void HXL3_reflect(double* x, const double* v, int size) {
  HXL3_add_scaled(x, -HXL3_dot(x, v, size), v, size);
}

// Replaces x by the vector of the reflection that takes it to the first axis. Returns the coordinate of the
// image.
inline double HXL3_make_reflection(double* x, int size) {
  const double squared_length = HXL3_dot(x, x, size);
  // The rest of a dependent row after elimination may be so small that its squares underflow, and a large
  // matrix may overflow.
  if (squared_length < 1e-280 || squared_length > 1e280) {
    double largest = std::numeric_limits<double>::min();
    for (int i = 0; i < size; ++i) largest = std::max(largest, std::abs(x[i]));
    if (largest == std::numeric_limits<double>::min()) return 0;
    for (int i = 0; i < size; ++i) x[i] /= largest;
    return largest * HXL3_make_reflection(x, size);
  }
  const double length = std::sqrt(squared_length);
  const double image = x[0] > 0 ? -length : length;
  const double scale = 1 / std::sqrt(length * (length + std::abs(x[0])));
  x[0] -= image;
  for (int i = 0; i < size; ++i) x[i] *= scale;
  return image;
}
