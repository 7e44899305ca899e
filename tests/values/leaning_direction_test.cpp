/*
 * Tells the solver how far an unknown unit direction reaches along two vectors, as dot products,
 * and checks that the direction comes back. Two such products leave two solutions, and the second
 * argument selects the one near it. Reflecting that hint in the plane of the two vectors keeps
 * both products, so it must select the other solution.
 */
#include "values/leaning_direction.h"

#include <gtest/gtest.h>

#include <cmath>

#include "support/current_system.h"

namespace {

class leaning_direction : public testing::Test, protected current_system {};

TEST_F(leaning_direction, is_told_by_how_far_it_leads) {
  for (int i = 0; i < 100; ++i) {
    const HXL3_dir_3d direction = unit({std::sin(i), std::cos(3 * i), std::sin(5 * i)});
    const HXL3_vec_3d a{std::cos(7 * i), 2.0, std::sin(i)}, b{1.0, std::sin(2 * i), 3 * std::cos(i)};
    const HXL3_told_reach leans[] = {{a, dot(a, direction)}, {b, dot(b, direction)}};
    const auto found = HXL3_find_leaning_direction(leans, direction);
    ASSERT_TRUE(found);
    EXPECT_LT(length(*found - direction), 1e-7) << i;
    // the other one is its mirror image
    const auto other = HXL3_find_leaning_direction(
        leans, HXL3_dir_3d(direction - 2 * dot(direction, unit(cross(a, b))) * unit(cross(a, b))));
    ASSERT_TRUE(other);
    EXPECT_NEAR(dot(a, *other), dot(a, direction), 1e-9);
    EXPECT_NEAR(dot(b, *other), dot(b, direction), 1e-9);
  }
}

TEST_F(leaning_direction, is_none_where_nothing_reaches_that_far) {
  // The two axes are perpendicular, so a unit vector would need 0.8² + 0.8² = 1.28 as part of its
  // squared length of 1.
  const HXL3_told_reach leans[] = {{{1, 0, 0}, 0.8}, {{0, 1, 0}, 0.8}};
  EXPECT_FALSE(HXL3_find_leaning_direction(leans, {}));
}

}  // namespace
