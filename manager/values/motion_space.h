#pragma once

#include <array>
#include <span>

#include "foundation/thresholds.h"
#include "foundation/vec_3d.h"

// An infinitesimal rigid motion, or twist: the translation of a reference point, and the right-handed
// rotation vector. Angles are multiplied by a characteristic length, so that they compare with translations.
struct HXL3_small_motion {
  HXL3_vec_3d rotation;
  HXL3_vec_3d translation;

  friend HXL3_small_motion operator+(const HXL3_small_motion& a, const HXL3_small_motion& b) {
    return {a.rotation + b.rotation, a.translation + b.translation};
  }
  friend HXL3_small_motion operator-(const HXL3_small_motion& a, const HXL3_small_motion& b) {
    return {a.rotation - b.rotation, a.translation - b.translation};
  }
  friend HXL3_small_motion operator*(double factor, const HXL3_small_motion& m) {
    return {factor * m.rotation, factor * m.translation};
  }
};
inline double dot(const HXL3_small_motion& a, const HXL3_small_motion& b) {
  return dot(a.rotation, b.rotation) + dot(a.translation, b.translation);
}
inline double length(const HXL3_small_motion& m) { return std::sqrt(dot(m, m)); }

// A basis of up to six motions, kernel allocation.
class HXL3_motion_basis {
 public:
  int size() const { return size_; }
  bool empty() const { return size_ == 0; }
  void push_back(const HXL3_small_motion& motion) { motions_[size_++] = motion; }
  void pop_back() { --size_; }
  const HXL3_small_motion& front() const { return motions_[0]; }
  HXL3_small_motion& operator[](int i) { return motions_[i]; }
  const HXL3_small_motion& operator[](int i) const { return motions_[i]; }
  const HXL3_small_motion* begin() const { return motions_.data(); }
  const HXL3_small_motion* end() const { return begin() + size_; }

 private:
  std::array<HXL3_small_motion, 6> motions_;
  int size_ = 0;
};

// A linear space of small motions with one reference point, such as the freedoms of a body. The maps of the
// functions below are linear.
class HXL3_motion_space {
 public:
  HXL3_motion_space() = default;  // of a fixed body
  static HXL3_motion_space of_free_body();
  // The span of these motions. Singular values up to the tolerance count as zero.
  explicit HXL3_motion_space(std::span<const HXL3_small_motion> motions, double tolerance = 1e-6);

  int freedoms() const { return basis_.size(); }
  bool is_empty() const { return basis_.empty(); }
  // Orthonormal.
  const HXL3_motion_basis& basis() const { return basis_; }

  HXL3_small_motion project(const HXL3_small_motion& motion) const;
  bool contains(const HXL3_small_motion& motion, double tolerance = 1e-6) const {
    return length(motion - project(motion)) <= tolerance * length(motion);
  }

  HXL3_motion_space image_under(const auto& map) const {
    return HXL3_motion_space(images(map), HXL3_relative_rounding);
  }
  // The motions that the map takes to zero.
  HXL3_motion_space kernel_of(const auto& map, double tolerance = 1e-6) const {
    return kernel(images(map), tolerance);
  }
  // Keeps the motions that are orthogonal to this one.
  void remove_direction(const HXL3_small_motion& direction, double tolerance = 1e-6);
  HXL3_motion_space translations() const;
  HXL3_motion_space intersection_with(const HXL3_motion_space& other, double tolerance = 1e-6) const;
  HXL3_motion_space orthogonal_to(const HXL3_motion_space& other, double tolerance = 1e-6) const;
  // The unit motion with the largest image.
  HXL3_small_motion most_changed_by(const auto& map) const { return largest_of(images(map)); }

 private:
  HXL3_motion_basis images(const auto& map) const {
    HXL3_motion_basis result;
    for (const HXL3_small_motion& each : basis_) result.push_back(map(each));
    return result;
  }
  HXL3_motion_space kernel(HXL3_motion_basis images, double tolerance) const;
  HXL3_small_motion largest_of(const HXL3_motion_basis& images) const;

  HXL3_motion_basis basis_;
};
