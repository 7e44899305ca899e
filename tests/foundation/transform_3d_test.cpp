/*
 * Checks rotations and motions by applying them to vectors and by comparing matrices. rotate()
 * builds a rotation from an angle, and difference() measures how far two rotations are apart. Many
 * cases lie near a half turn or near opposite directions, where the sine or the cross product
 * almost vanishes and an axis is hard to find.
 */
#include "foundation/transform_3d.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "support/current_system.h"
#include "support/random_values.h"

namespace {

class transform_3d : public testing::Test, protected current_system {
 protected:
  random_values random;
};

constexpr double pi = std::numbers::pi;
constexpr double rounding = 1e-13;

HXL3_rotation rotate(const HXL3_dir_3d& axis, double angle) {
  return HXL3_rotation_from_axis_angle(axis, std::sin(angle), std::cos(angle));
}

// Adds up the lengths of the differences of the rows, which is 0 for equal matrices.
double difference(const HXL3_rotation& a, const HXL3_rotation& b) {
  return length(a.row[0] - b.row[0]) + length(a.row[1] - b.row[1]) + length(a.row[2] - b.row[2]);
}

TEST_F(transform_3d, angles_are_left_handed) {
  // A quarter turn about z takes x to -y, where the right-handed convention would give +y.
  const HXL3_vec_3d turned = rotate({0, 0, 1}, pi / 2) * HXL3_vec_3d{1, 0, 0};
  EXPECT_LT(length(turned - HXL3_vec_3d{0, -1, 0}), rounding);
}

TEST_F(transform_3d, axis_and_angle_reproduce_the_rotation) {
  const HXL3_dir_3d axes[] = {{1, 0, 0}, {0, 0, -1}, unit({1, 1, 0}), unit({-1, 2, -3}), random.direction()};
  for (const HXL3_dir_3d& axis : axes)
    for (const double angle :
         {0.0, 1e-9, 0.3, pi / 2, 3.0, pi - 2e-3, pi - 1e-6, pi - 1e-12, pi, pi + 1e-6, 5.0}) {
      const HXL3_rotation rotation = rotate(axis, angle);
      const HXL3_axis_angle read = HXL3_rotation_axis_angle(rotation);
      // A turn by 5 has a sine of about -0.96, so it must be read as a turn by 2 pi - 5, about
      // 1.28, around the opposite axis. For this reason the rebuilt rotations are compared and not
      // the axes.
      EXPECT_GE(read.sine, 0);
      EXPECT_LT(difference(rotation, HXL3_rotation_from_axis_angle(read.axis, read.sine, read.cosine)), 1e-14)
          << "angle " << angle;
    }
}

// Both senses are valid, but fractions of the rotation depend on the choice.
TEST_F(transform_3d, the_axis_of_a_half_turn_does_not_depend_on_rounding) {
  for (const double rounding_error : {-1e-14, 0.0, 1e-14}) {
    // The first two components are equal but for rounding. A sense chosen by the larger one would
    // flip between these cases, while the test demands a positive y in each.
    const HXL3_dir_3d axis = unit({1 + rounding_error, -1, 0});
    EXPECT_GT(HXL3_rotation_axis_angle(rotate(axis, pi)).axis.y, 0);
  }
}

TEST_F(transform_3d, rotation_between_takes_one_direction_to_the_other) {
  for (int i = 0; i < 50; ++i) {
    const HXL3_dir_3d from = random.direction();
    // Serves to tilt the target slightly away from the exact opposite, where the two directions
    // hardly determine an axis.
    const HXL3_dir_3d perpendicular_to_it = any_perpendicular(from);
    for (const HXL3_dir_3d& to :
         {random.direction(), from, -from, unit(-from + 1e-12 * perpendicular_to_it),
          unit(-from + 1e-8 * perpendicular_to_it), unit(from + 1e-12 * perpendicular_to_it)})
      EXPECT_LT(length(HXL3_rotation_between(from, to) * from - to), rounding);
  }
}

TEST_F(transform_3d, a_half_turn_has_the_given_axis) {
  // Opposite directions leave the axis open, so it can be given. It has to be perpendicular to
  // them, as this one is to x.
  const HXL3_dir_3d axis = unit({0, 3, 4});
  const HXL3_rotation half_turn = HXL3_rotation_between({1, 0, 0}, {-1, 0, 0}, &axis);
  EXPECT_LT(difference(half_turn, rotate(axis, pi)), rounding);
}

TEST_F(transform_3d, the_inverse_reverses_a_motion) {
  for (int i = 0; i < 50; ++i) {
    const HXL3_transform_3d first = random.motion();
    const HXL3_transform_3d second = random.motion();
    const HXL3_vec_3d p = random.point();
    const HXL3_vec_3d moved = second.apply_to_point(first.apply_to_point(p));
    // The right factor acts first: second * first moves a point by first and then by second.
    EXPECT_LT(length((second * first).apply_to_point(p) - moved), rounding);
    EXPECT_LT(length((second * first).inverse().apply_to_point(moved) - p), rounding);
  }
}

TEST_F(transform_3d, is_identity_within_the_resolutions_or_strictly) {
  const HXL3_transform_3d at_rest;
  // The limit for lengths lies between 1e-9 and 1e-7, and that for angles between 1e-12 and 1e-10.
  // The half turn has a sine of almost 0, so a test of the sine alone would take it for rest.
  const struct {
    HXL3_transform_3d motion;
    bool is_identity, is_strictly;
  } cases[] = {
      {at_rest, true, true},
      {HXL3_transform_3d::translation_by({1e-9, 0, 0}), true, false},
      {HXL3_transform_3d::translation_by({0, 1e-7, 0}), false, false},
      {{rotate({0, 1, 0}, 1e-12)}, true, false},
      {{rotate({0, 1, 0}, 1e-10)}, false, false},
      {{rotate({0, 1, 0}, pi)}, false, false},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(c.motion.is_identity(), c.is_identity);
    EXPECT_EQ(c.motion.is_identity(HXL3_strict), c.is_strictly);
    // equals() has no tolerance of the resolutions: it agrees with the strict test in each case.
    EXPECT_EQ(c.motion.equals(at_rest), c.is_strictly);
  }
}

TEST_F(transform_3d, is_restored_from_a_4x4_matrix) {
  const HXL3_transform_3d motion = random.motion();
  double rows[4][4];
  motion.to_4x4(rows);
  // The translation is in the last column, not in the last row.
  EXPECT_EQ(rows[1][3], motion.translation.y);
  EXPECT_EQ(rows[3][3], 1);
  EXPECT_TRUE(HXL3_transform_3d::from_4x4(rows).equals(motion));
}

}  // namespace
