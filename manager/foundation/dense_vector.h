#pragma once

#include <algorithm>
#include <cstddef>
#include <functional>
#include <vector>

#include "foundation/dense_kernels.h"

// A vector whose size is known only at run time. The operands of an operator have the same size.
class HXL3_dense_vector {
 public:
  HXL3_dense_vector() = default;
  explicit HXL3_dense_vector(std::size_t size) : values(size) {}
  HXL3_dense_vector(const double* source, int size) : values(source, source + size) {}

  int size() const { return static_cast<int>(values.size()); }
  double& at(int i) { return values[i]; }
  const double& at(int i) const { return values[i]; }
  double* data() { return values.data(); }
  const double* data() const { return values.data(); }
  auto begin() { return values.begin(); }
  auto begin() const { return values.begin(); }
  auto end() { return values.end(); }
  auto end() const { return values.end(); }

  void fill(double value) { std::fill(begin(), end(), value); }
  void clear() { fill(0); }
  double squared_norm() const { return dot(*this, *this); }

  HXL3_dense_vector& operator+=(const HXL3_dense_vector& other) {
    std::transform(begin(), end(), other.begin(), begin(), std::plus<>());
    return *this;
  }
  HXL3_dense_vector& operator-=(const HXL3_dense_vector& other) {
    std::transform(begin(), end(), other.begin(), begin(), std::minus<>());
    return *this;
  }
  HXL3_dense_vector& operator*=(double factor) {
    for (double& value : values) value *= factor;
    return *this;
  }

  friend HXL3_dense_vector operator-(HXL3_dense_vector a, const HXL3_dense_vector& b) { return a -= b; }
  friend HXL3_dense_vector operator*(double factor, HXL3_dense_vector v) { return v *= factor; }
  friend double dot(const HXL3_dense_vector& a, const HXL3_dense_vector& b) {
    return HXL3_dot(a.data(), b.data(), a.size());
  }

 private:
  std::vector<double> values;
};
