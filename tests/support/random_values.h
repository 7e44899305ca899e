#pragma once

#include <random>

#include "foundation/transform_3d.h"

// The same values in every run, for tests of identities that hold for any.
class random_values {
 public:
  double number(double low, double high) { return std::uniform_real_distribution(low, high)(engine_); }
  HXL3_vec_3d point() { return {number(-10, 10), number(-10, 10), number(-10, 10)}; }
  HXL3_dir_3d direction() { return unit(point()); }
  HXL3_transform_3d motion() { return HXL3_transform_3d::align(point(), direction(), point(), direction()); }

 private:
  std::mt19937 engine_;
};
