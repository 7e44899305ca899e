/*
 * Checks that a box with a single point isn't valid, neither at first nor after a restart.
 */
#include "foundation/bounding_box.h"

#include <gtest/gtest.h>

TEST(bounding_box, grows_with_its_points) {
  HXL3_bounding_box box;
  box.extend({1, 0, 3});
  EXPECT_FALSE(box.is_valid());
  EXPECT_EQ(box.largest_extent(), 0);

  box.extend({0, 2, 0});
  EXPECT_TRUE(box.is_valid());
  // The two points are 1, 2 and 3 apart along the axes.
  EXPECT_EQ(box.largest_extent(), 3);

  box.start_again({});
  box.extend({7, 7, 7});
  EXPECT_FALSE(box.is_valid());
}
