#pragma once

#include <array>
#include <span>

#include "foundation/thresholds.h"
#include "foundation/vec_3d.h"

// A small rigid motion, seen from some point: how that point shifts, and the right-handed angles by which
// everything turns. These are multiplied by some length, so that they compare with the shift.
struct HXL3_small_motion {
  HXL3_vec_3d turn;
  HXL3_vec_3d shift;

  friend HXL3_small_motion operator+(const HXL3_small_motion& a, const HXL3_small_motion& b) {
    return {a.turn + b.turn, a.shift + b.shift};
  }
  friend HXL3_small_motion operator-(const HXL3_small_motion& a, const HXL3_small_motion& b) {
    return {a.turn - b.turn, a.shift - b.shift};
  }
  friend HXL3_small_motion operator*(double factor, const HXL3_small_motion& m) {
    return {factor * m.turn, factor * m.shift};
  }
};
inline double dot(const HXL3_small_motion& a, const HXL3_small_motion& b) {
  return dot(a.turn, b.turn) + dot(a.shift, b.shift);
}
inline double length(const HXL3_small_motion& m) { return std::sqrt(dot(m, m)); }

// Up to six: all that a body can do is a sum of these.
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

// All sums of some small motions that are seen from one point: what a body is free to do. Maps of motions are
// linear.
class HXL3_motion_space {
 public:
  HXL3_motion_space() = default;  // holds still
  static HXL3_motion_space of_free_body();
  // What is shorter than the tolerance counts as none.
  explicit HXL3_motion_space(std::span<const HXL3_small_motion> motions, double tolerance = 1e-6);

  int freedoms() const { return basis_.size(); }
  bool is_empty() const { return basis_.empty(); }
  // Of length 1, and at right angles to each other.
  const HXL3_motion_basis& basis() const { return basis_; }

  HXL3_small_motion part_within(const HXL3_small_motion& motion) const;
  bool contains(const HXL3_small_motion& motion, double tolerance = 1e-6) const {
    return length(motion - part_within(motion)) <= tolerance * length(motion);
  }

  HXL3_motion_space seen_by(const auto& map) const {
    return HXL3_motion_space(images(map), HXL3_only_rounding);
  }
  // The motions that the map takes to nothing.
  HXL3_motion_space where_vanishes(const auto& map, double tolerance = 1e-6) const {
    return without(images(map), tolerance);
  }
  // Loses what goes along with this push.
  void withstand(const HXL3_small_motion& push, double tolerance = 1e-6);
  HXL3_motion_space translations() const;
  HXL3_motion_space common_with(const HXL3_motion_space& other, double tolerance = 1e-6) const;
  HXL3_motion_space at_right_angles_to(const HXL3_motion_space& other) const;
  // The one, of length 1, that the map leaves the longest.
  HXL3_small_motion longest_under(const auto& map) const { return longest_where(images(map)); }

 private:
  HXL3_motion_basis images(const auto& map) const {
    HXL3_motion_basis led;
    for (const HXL3_small_motion& each : basis_) led.push_back(map(each));
    return led;
  }
  HXL3_motion_space without(HXL3_motion_basis led, double tolerance) const;
  HXL3_small_motion longest_where(const HXL3_motion_basis& led) const;

  HXL3_motion_basis basis_;
};
