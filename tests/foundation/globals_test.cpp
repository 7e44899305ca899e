/*
 * Checks which resolutions a new system accepts and what angular resolution follows from them.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "support/current_system.h"

TEST(globals, invalid_resolutions_are_replaced_by_the_defaults) {
  // The angular resolution is the linear one divided by the model size: 1e-6 / 1000 = 1e-9. One
  // bad value replaces both, so a valid 1e-6 also becomes 1e-8.
  const struct {
    double linear, model_size, expected_linear, expected_angular;
  } cases[] = {
      {1e-6, 1000, 1e-6, 1e-9},  {1e-20, 1000, 1e-8, 1e-11}, {1e20, 1000, 1e-8, 1e-11},
      {1e-6, 1e10, 1e-8, 1e-11}, {1e-6, 1e-10, 1e-8, 1e-11}, {NAN, 1000, 1e-8, 1e-11},
  };
  for (const auto& c : cases) {
    current_system system(c.linear, c.model_size);
    EXPECT_DOUBLE_EQ(HXL3_linear_resolution(), c.expected_linear);
    EXPECT_DOUBLE_EQ(HXL3_angular_resolution(), c.expected_angular);
  }
}
