/*
 * Checks the search for a direction that has given dot products with two vectors, starting from a
 * direction that selects the solution.
 */
#include "values/direction_cone.h"

#include <gtest/gtest.h>

#include <cmath>

#include "support/current_system.h"

namespace {

class direction_cone : public testing::Test, protected current_system {};

TEST_F(direction_cone, has_two_common_directions_with_another) {
  for (int i = 0; i < 100; ++i) {
    const HXL3_dir_3d direction = unit({std::sin(i), std::cos(3 * i), std::sin(5 * i)});
    const HXL3_vec_3d a{std::cos(7 * i), 2.0, std::sin(i)}, b{1.0, std::sin(2 * i), 3 * std::cos(i)};
    // Built from a known direction, so a solution is sure to exist. The vectors needn't have unit
    // length.
    const HXL3_direction_cone cones[] = {{a, dot(a, direction)}, {b, dot(b, direction)}};
    const auto found = HXL3_intersect_cones(cones, direction);
    ASSERT_TRUE(found);
    EXPECT_LT(length(*found - direction), 1e-7) << i;
    // The normal is perpendicular to a and b, so reflecting along it keeps both dot products and
    // gives the second solution.
    const HXL3_dir_3d normal = unit(cross(a, b)),
                      mirror_image(direction - 2 * dot(direction, normal) * normal);
    const auto other = HXL3_intersect_cones(cones, mirror_image);
    ASSERT_TRUE(other);
    EXPECT_NEAR(dot(a, *other), dot(a, direction), 1e-9);
    EXPECT_NEAR(dot(b, *other), dot(b, direction), 1e-9);
  }
}

TEST_F(direction_cone, may_have_no_common_direction_with_another) {
  // The squares 0.64 + 0.64 = 1.28 exceed 1, so no unit vector fits.
  const HXL3_direction_cone cones[] = {{{1, 0, 0}, 0.8}, {{0, 1, 0}, 0.8}};
  EXPECT_FALSE(HXL3_intersect_cones(cones, {}));
}

}  // namespace
