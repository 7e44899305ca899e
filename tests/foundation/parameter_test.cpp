/*
 * Checks how parameters are wrapped into a period and how a range is divided into samples.
 */
#include "foundation/parameter.h"

#include <gtest/gtest.h>

TEST(parameter, is_wrapped_into_its_period) {
  // 7.5 loses three periods of 2 and becomes 1.5. The bounds may be swapped, and equal bounds
  // leave the parameter as it is. The upper bound becomes the lower one, but with a tolerance of
  // 0.1 a parameter at the lower bound goes to the upper one.
  const struct {
    double parameter, bound_1, bound_2, tolerance, expected;
  } cases[] = {
      {7.5, 0, 2, 0, 1.5}, {-0.5, 0, 2, 0, 1.5}, {-0.5, 2, 0, 0, 1.5}, {2, 0, 2, 0, 0},
      {0, 0, 2, 0.1, 2},   {5, 3, 3, 0, 5},      {-7, -4, -1, 0, -4},  {6e15 + 1, 0, 2, 0, 1},
  };
  for (const auto& c : cases)
    EXPECT_DOUBLE_EQ(HXL3_wrap_periodic(c.parameter, c.bound_1, c.bound_2, c.tolerance), c.expected)
        << c.parameter << " in " << c.bound_1 << ", " << c.bound_2;
}

// Four steps from 10 to 18 give 10, 12, 14 and 16, and a closed range adds 18.
TEST(parameter, only_a_closed_range_has_a_sample_at_its_end) {
  double sample = 0;
  for (const bool closed : {false, true}) {
    int samples = 0;
    while (HXL3_sample_parameter(sample, samples, 4, closed, 10, 18)) EXPECT_EQ(sample, 10 + 2 * samples++);
    EXPECT_EQ(samples, closed ? 5 : 4);
  }
  EXPECT_FALSE(HXL3_sample_parameter(sample, -1, 4, true, 10, 18));
}
