#pragma once

#include <array>
#include <cstdint>

class HXL3_dimension_data;
class HXL3_geometry;

// A dimension between geometries that have sides or a sense is met by several mirror-image solutions. These
// values tell which one is meant. Each has its own code; none can be read as another.

// Of one end: the side of its geometry that the other end lies on, or whether the directions agree. The
// application says so (given), or it was read off the geometry as it stood (inferred), which weighs less.
// What was drawn in the plane stood on neither side, so the one that it was sent to (assumed) may be the
// wrong one.
enum class HXL3_side : std::int8_t {
  none,
  given_positive,
  given_negative,
  inferred_positive,
  inferred_negative,
  assumed_positive,
};
constexpr bool HXL3_is_positive(HXL3_side s) {
  return s == HXL3_side::given_positive || s == HXL3_side::inferred_positive ||
         s == HXL3_side::assumed_positive;
}
constexpr bool HXL3_is_negative(HXL3_side s) {
  return s == HXL3_side::given_negative || s == HXL3_side::inferred_negative;
}
constexpr bool HXL3_is_given(HXL3_side s) {
  return s == HXL3_side::given_positive || s == HXL3_side::given_negative;
}
constexpr bool HXL3_is_assumed(HXL3_side s) { return s == HXL3_side::assumed_positive; }

// The sides of both ends.
struct HXL3_half_space_pair {
  HXL3_side end1 = HXL3_side::none;
  HXL3_side end2 = HXL3_side::none;

  constexpr bool is_unspecified() const { return end1 == HXL3_side::none && end2 == HXL3_side::none; }
  friend constexpr bool operator==(const HXL3_half_space_pair&, const HXL3_half_space_pair&) = default;
};

// Whether two surfaces face the same way: positive is aligned.
using HXL3_alignment_value = HXL3_side;

// Of two that constraints hold in one plane. A line has two sides there: the other end lies to its left or
// right, seen from the front of the plane. (Of two lines that is told of the first.) A circle lies in the
// other one or beside it.
enum class HXL3_flat_side : std::int8_t { none, left, right, within, beside };

// On which side of each of two values all of the other one shall lie: 1 outside of what is round, or where
// the normal of another surface points, -1 inside or behind; 0 when that isn't asked for.
using HXL3_asked_sides = std::array<std::int8_t, 2>;

// The factors by which HXL3_position_code::signs explains a distance.
struct HXL3_position_signs {
  int end1 = 0;
  int end2 = 0;
  int third = 1;  // -1 when the centres lie the other way round than the boundaries

  friend constexpr bool operator==(const HXL3_position_signs&, const HXL3_position_signs&) = default;
};

// How two geometries lie, one of which has a radius: it tells how the radii enter a distance between their
// boundaries.
//
// Up to 6 they touch, and the code says how far the circles overlap. From 10 on it holds the side of each
// boundary point along the direction of measuring, and whether the centres lie that way round too.
struct HXL3_position_code {
  std::int8_t value = 0;  // 0 is unspecified

  static constexpr int first_of_sides = 10;

  // The sides are 0 none, 1 outwards, 2 inwards.
  static constexpr HXL3_position_code from_sides(int end1, int end2, bool centres_agree) {
    return {static_cast<std::int8_t>(first_of_sides + end1 + 3 * end2 + 9 * centres_agree)};
  }
  static constexpr HXL3_position_code from_signs(const HXL3_position_signs& s) {
    return from_sides(s.end1 < 0 ? 2 : s.end1, s.end2 < 0 ? 2 : s.end2, s.third > 0);
  }

  constexpr bool is_unspecified() const { return value == 0; }
  constexpr bool has_sides() const { return value >= first_of_sides; }
  // A distance d between boundaries is one of third * (d - end1 * radius1 + end2 * radius2) between centres.
  HXL3_position_signs signs() const;

  friend constexpr bool operator==(const HXL3_position_code&, const HXL3_position_code&) = default;
};

// The choice as equations need it.
struct HXL3_alignment_code {
  // 1 or -1: the other end lies on the positive or negative side of this surface. Of two axes both hold the
  // side on which the first passes the second. 0 is unspecified.
  int end1 = 0;
  int end2 = 0;

  // Of two surfaces: 1 when they face the same way, -1 when against each other, 0 when that isn't specified.
  constexpr int relative_sign() const { return -end1 * end2; }
  friend constexpr bool operator==(const HXL3_alignment_code&, const HXL3_alignment_code&) = default;

  // Of a dimension between these geometries (model/alignment_of_dimension.cpp). Where the ends contradict
  // each other the stronger wins, and of equal ones the second.
  static HXL3_alignment_code from_dimension(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                            const HXL3_geometry& g2);
};
