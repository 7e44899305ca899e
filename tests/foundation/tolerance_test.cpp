#include "foundation/tolerance.h"

#include <gtest/gtest.h>

#include "support/current_system.h"

namespace {

TEST(tolerance, takes_angles_a_full_turn_apart_as_equal_from_either_side) {
  const current_system system;
  const double full_turn = 2 * std::numbers::pi;
  EXPECT_TRUE(HXL3_equal_angles(0, full_turn + 1e-12));
  EXPECT_TRUE(HXL3_equal_angles(0, full_turn - 1e-12));
  EXPECT_FALSE(HXL3_equal_angles(0, std::numbers::pi));
}

TEST(tolerance, gives_no_sign_well_within_the_resolution) {
  const current_system system;
  EXPECT_EQ(HXL3_length_sign(0.05e-8), 0);
  EXPECT_EQ(HXL3_length_sign(-0.5e-8), -1);
}

TEST(tolerance, returns_to_the_resolutions_that_were_replaced) {
  const current_system system;
  {
    const HXL3_saved_resolutions relaxed(1, 0.1);
    EXPECT_TRUE(HXL3_is_zero_length(0.5));
  }
  EXPECT_FALSE(HXL3_is_zero_length(0.5));
}

}  // namespace
