/*
 * Wraps a std::vector of doubles that start at zero, with int for sizes and indices. Access isn't
 * checked, and only assignment or a move from the whole vector can change its size.
 */
#pragma once

#include <algorithm>
#include <cstddef>
#include <vector>

// A vector whose size is known only at run time.
class HXL3_dense_vector {
 public:
  HXL3_dense_vector() = default;
  explicit HXL3_dense_vector(std::size_t size) : values(size) {}

  int size() const { return static_cast<int>(values.size()); }
  double& at(int i) { return values[i]; }
  const double& at(int i) const { return values[i]; }
  double* data() { return values.data(); }
  const double* data() const { return values.data(); }
  auto begin() { return values.begin(); }
  auto begin() const { return values.begin(); }
  auto end() { return values.end(); }
  auto end() const { return values.end(); }

  // Sets the elements to zero but keeps the size, unlike std::vector::clear().
  void clear() { std::fill(begin(), end(), 0.0); }

 private:
  std::vector<double> values;
};
