#include <gtest/gtest.h>

#include <cmath>
#include <list>
#include <optional>

#include "foundation/mark.h"
#include "support/current_system.h"

TEST(mark, takes_the_lowest_free_bit) {
  current_system system;
  std::optional<HXL3_mark> first(std::in_place), second(std::in_place);
  EXPECT_EQ(*first, 1u);
  EXPECT_EQ(*second, 2u);
  first.reset();
  EXPECT_EQ(HXL3_mark(), 1u);
  EXPECT_EQ(HXL3_current_globals().marks_in_use, 2u);
}

TEST(mark, the_33rd_at_once_is_fatal) {
  current_system system;
  std::list<HXL3_mark> marks(32);
  EXPECT_EQ(marks.back(), 0x80000000u);
  EXPECT_DEATH(HXL3_mark(), "32 marks");
}

TEST(globals, unusable_resolutions_fall_back_on_the_defaults) {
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
