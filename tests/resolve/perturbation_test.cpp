/*
 * Checks the size of the random-looking small moves that HXL3_perturbation_transform returns:
 * above zero, growing with the scale and still small for places far out.
 */
#include "resolve/perturbation.h"

#include <gtest/gtest.h>

#include "support/current_system.h"

namespace {

TEST(perturbation, is_small_and_grows_with_its_scale) {
  current_system system;
  const HXL3_move_record first = HXL3_perturbation_transform({}, 1.1, true);
  const HXL3_move_record second = HXL3_perturbation_transform({}, 2.0, false);
  const auto shift = [](const HXL3_move_record& move) { return length(move.transform.translation); };
  const auto turn = [](const HXL3_move_record& move) {
    return HXL3_rotation_axis_angle(move.transform.rotation).sine;
  };
  EXPECT_GT(shift(first), 1e-8);
  EXPECT_LT(shift(first), shift(second));
  EXPECT_LT(shift(second), 0.1);
  EXPECT_GT(turn(first), 1e-11);
  EXPECT_LT(turn(first), turn(second));
  EXPECT_GT(first.radius_change, 1e-8);
  // The radius changes just for the call that passes true.
  EXPECT_EQ(second.radius_change, 0);
}

TEST(perturbation, is_as_small_far_from_the_origin) {
  current_system system;
  const HXL3_vec_3d far(1e5, -2e5, 3e5);
  const HXL3_move_record near_it = HXL3_perturbation_transform(far, 2.0, false);
  // Measured at the place itself, since a turn about the origin would carry it along: at 3.7e5
  // from there, even a millionth of a radian comes to 0.37.
  EXPECT_LT(distance(near_it.transform.apply_to_point(far), far), 0.1);
}

}  // namespace
