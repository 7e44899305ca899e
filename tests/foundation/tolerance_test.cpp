/*
 * Checks that a length of 5e-10 has sign 0 while -5e-9 is already negative.
 */
#include "foundation/tolerance.h"

#include <gtest/gtest.h>

#include "support/current_system.h"

namespace {

TEST(tolerance, gives_sign_0_within_a_tenth_of_the_resolution) {
  const current_system system;
  EXPECT_EQ(HXL3_length_sign(0.05e-8), 0);
  EXPECT_EQ(HXL3_length_sign(-0.5e-8), -1);
}

}  // namespace
