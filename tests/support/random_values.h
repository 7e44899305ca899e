#pragma once

#include <random>

#include "foundation/transform_3d.h"

// The same values in every run, for tests of identities that hold for any.
class random_values {
 public:
  explicit random_values(double scale = 1, double shift = 0) : scale_(scale), shift_(shift) {}
  // Of few numbers, so that much is parallel, perpendicular or in one place.
  static random_values special() {
    random_values result;
    result.is_special_ = true;
    return result;
  }

  double number(double low, double high) { return std::uniform_real_distribution(low, high)(engine_); }
  double length() { return scale_ * number(1, 10); }
  HXL3_vec_3d point() { return HXL3_vec_3d(shift_, shift_, shift_) + scale_ * vector(); }
  HXL3_dir_3d direction() { return unit(vector()); }
  HXL3_transform_3d motion() { return HXL3_transform_3d::align(point(), direction(), point(), direction()); }

 private:
  HXL3_vec_3d vector() {
    const auto coordinate = [this] { return is_special_ ? std::round(number(-2, 2)) : number(-10, 10); };
    const HXL3_vec_3d result{coordinate(), coordinate(), coordinate()};
    return dot(result, result) > 0 ? result : vector();
  }

  std::mt19937 engine_;
  double scale_;
  double shift_;
  bool is_special_ = false;
};
