#pragma once

#include <array>
#include <cstdint>

class HXL3_dimension_data;
class HXL3_geometry;

// A dimension between geometries that have sides or a sense has several solutions, mirror images of each
// other. These values tell which one is meant.

// One end: the side of its geometry on which the other end lies, or whether the directions agree. It is given
// by the application, or inferred from the drawn geometry, which weighs less. Geometry drawn on the border
// lies on neither side, so the positive side is assumed and may be wrong.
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

struct HXL3_half_space_pair {
  HXL3_side end1 = HXL3_side::none;
  HXL3_side end2 = HXL3_side::none;

  constexpr bool is_unspecified() const { return end1 == HXL3_side::none && end2 == HXL3_side::none; }
  friend constexpr bool operator==(const HXL3_half_space_pair&, const HXL3_half_space_pair&) = default;
};

// Whether the normals of two surfaces agree: positive is aligned, negative opposed.
using HXL3_alignment_value = HXL3_side;

// The side of coplanar geometries. A point or circle lies to the left or right of a line, seen from the front
// of their plane. Of two lines, the second lies on this side of the first. A circle lies within another one
// or beside it.
enum class HXL3_flat_side : std::int8_t { none, left, right, within, beside };

// The side of each of two values on which the whole other one has to lie. 1 is outside of a closed surface,
// or in front of another one, along its normal. -1 is inside or behind. 0 is any.
using HXL3_required_sides = std::array<std::int8_t, 2>;

// The factors by which HXL3_position_code::signs explains a distance.
struct HXL3_position_signs {
  int end1 = 0;
  int end2 = 0;
  int third = 1;  // -1 when the centres have the opposite order along the measured direction

  friend constexpr bool operator==(const HXL3_position_signs&, const HXL3_position_signs&) = default;
};

// The position of two geometries, at least one of which has a radius. It tells how the radii enter a distance
// between their boundaries.
//
// Codes up to 6 are contacts, and say how the circles overlap. Codes from 10 on hold the side of each
// boundary point along the measured direction, and whether the centres have the same order.
struct HXL3_position_code {
  std::int8_t value = 0;  // 0 is unspecified

  static constexpr int first_of_sides = 10;

  // A side is 0 none, 1 outwards, 2 inwards.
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

// The sides as factors of equations.
struct HXL3_alignment_code {
  // 1 or -1: the other end lies on the positive or negative side of this surface. For two axes, both values
  // are the side on which the first passes the second. 0 is unspecified.
  int end1 = 0;
  int end2 = 0;

  // Of two surfaces: 1 when their normals agree, -1 when they are opposite, 0 when unspecified.
  constexpr int relative_sign() const { return -end1 * end2; }
  friend constexpr bool operator==(const HXL3_alignment_code&, const HXL3_alignment_code&) = default;

  // Where the ends contradict each other, a given side wins over an inferred one, and else the second end.
  // Defined in model/alignment_of_dimension.cpp.
  static HXL3_alignment_code from_dimension(const HXL3_dimension_data& dimension, const HXL3_geometry& g1,
                                            const HXL3_geometry& g2);
};
