#pragma once

#include <functional>
#include <span>
#include <vector>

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

// All sums of some small motions that are seen from one point: what a body is free to do.
class HXL3_motion_space {
 public:
  using linear_map = std::function<HXL3_small_motion(const HXL3_small_motion&)>;

  HXL3_motion_space() = default;  // holds still
  static HXL3_motion_space of_free_body();
  // What is shorter than the tolerance counts as none.
  explicit HXL3_motion_space(std::span<const HXL3_small_motion> motions, double tolerance = 1e-6);

  int freedoms() const { return static_cast<int>(basis_.size()); }
  bool is_empty() const { return basis_.empty(); }
  // Of length 1, and at right angles to each other.
  const std::vector<HXL3_small_motion>& basis() const { return basis_; }

  HXL3_small_motion part_within(const HXL3_small_motion& motion) const;
  bool contains(const HXL3_small_motion& motion, double tolerance = 1e-6) const {
    return length(motion - part_within(motion)) <= tolerance * length(motion);
  }

  HXL3_motion_space seen_by(const linear_map& map) const;
  // The motions that the map takes to nothing.
  HXL3_motion_space where_vanishes(const linear_map& map, double tolerance = 1e-6) const;
  HXL3_motion_space translations() const;
  HXL3_motion_space common_with(const HXL3_motion_space& other, double tolerance = 1e-6) const;
  HXL3_motion_space at_right_angles_to(const HXL3_motion_space& other) const;
  // The one, of length 1, that the map leaves the longest.
  HXL3_small_motion longest_under(const linear_map& map) const;

 private:
  std::vector<HXL3_small_motion> basis_;
};
