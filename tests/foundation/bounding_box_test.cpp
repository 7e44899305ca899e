#include "foundation/bounding_box.h"

#include <gtest/gtest.h>

TEST(bounding_box, grows_with_its_points) {
  HXL3_bounding_box box;
  box.extend({1, 0, 3});
  EXPECT_FALSE(box.is_valid());
  EXPECT_EQ(box.largest_extent(), 0);
  EXPECT_FALSE(box.contains({1, 0, 3}));

  box.extend({0, 2, 0});
  EXPECT_TRUE(box.is_valid());
  EXPECT_EQ(box.largest_extent(), 3);
  EXPECT_EQ(distance(box.centre(), {0.5, 1, 1.5}), 0);
  EXPECT_TRUE(box.contains({0.5, 1, 1.5}));
  EXPECT_FALSE(box.contains({0, 1, 1.5}));

  box.clear();
  box.extend({7, 7, 7});
  EXPECT_FALSE(box.is_valid());
  EXPECT_EQ(distance(box.centre(), {7, 7, 7}), 0);
}
