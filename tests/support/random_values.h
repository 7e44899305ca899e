#pragma once

#include <random>

#include "foundation/transform_3d.h"

// The same values in every run, for tests of identities that hold for any.
class random_values {
 public:
  explicit random_values(double scale = 1, double shift = 0) : scale_(scale), shift_(shift) {}

  double number(double low, double high) { return std::uniform_real_distribution(low, high)(engine_); }
  double length() { return scale_ * number(1, 10); }
  HXL3_vec_3d point() { return HXL3_vec_3d(shift_, shift_, shift_) + scale_ * vector(); }
  HXL3_dir_3d direction() { return unit(vector()); }
  HXL3_transform_3d motion() { return HXL3_transform_3d::align(point(), direction(), point(), direction()); }

 private:
  HXL3_vec_3d vector() { return {number(-10, 10), number(-10, 10), number(-10, 10)}; }

  std::mt19937 engine_;
  double scale_;
  double shift_;
};
