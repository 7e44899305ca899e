/*
 * Places random lines tangent to one circle or to two, and checks the result by distances and
 * directions. A code passed with the circles selects among the possible tangents, and the returned
 * number tells how the placement went.
 */
#include "values/place_line.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "support/current_system.h"
#include "support/random_values.h"
#include "values/cir_3d.h"
#include "values/freedom_status.h"
#include "values/pla_3d.h"
#include "values/ray_3d.h"

namespace {

constexpr double rounding = 1e-10;

class place_line : public testing::Test, protected current_system {
 protected:
  HXL3_ray_3d line() { return {random.point(), random.direction()}; }

  random_values random;
};

TEST_F(place_line, tangent_to_a_circle) {
  for (int i = 0; i < 50; ++i) {
    const HXL3_cir_3d circle(line(), random.number(1, 5));
    const HXL3_dir_3d& axis = circle.axis.direction;
    const HXL3_ray_3d start = line();
    // Both sides of the circle are tried from the same starting line.
    for (const int bit : {0, 1}) {
      HXL3_ray_3d placed = start;
      EXPECT_EQ(HXL3_place_line_tangent_to_circle(placed, circle, {bit, 0, 1}), 3);
      EXPECT_NEAR(placed.distance_to_point(circle.axis.point), circle.radius, rounding);
      EXPECT_NEAR(dot(placed.direction, axis), 0, rounding);
      // Together with the check before it, this leaves one direction up to sense: the starting
      // direction projected onto the circle's plane.
      EXPECT_NEAR(dot(placed.direction, cross(axis, start.direction)), 0, rounding);
      const HXL3_vec_3d before = placed.point;
      // Placing an already tangent line again must not move it to the opposite side.
      HXL3_place_line_tangent_to_circle(placed, circle, {bit, 0, 1});
      EXPECT_LT(distance(placed.point, before), rounding);
    }
  }
}

TEST_F(place_line, tangent_to_two_circles) {
  const auto circle = [](const HXL3_vec_3d& centre, double radius) {
    return HXL3_cir_3d(HXL3_ray_3d(centre, {0, 0, 1}), radius);
  };
  const HXL3_cir_3d a = circle({0, 0, 0}, 2), b = circle({7, 4, 0}, 1);
  // Two separate circles have four common tangents, and taking each in either sense gives eight.
  // Reading the code back shows that the eight placements differ.
  for (int code = 0; code < 8; ++code) {
    HXL3_ray_3d placed = line();
    EXPECT_EQ(HXL3_place_line_tangent_to_two_circles(placed, a, b, {code, 0, 3}), 4);
    EXPECT_NEAR(placed.distance_to_point(a.axis.point), a.radius, rounding);
    EXPECT_NEAR(placed.distance_to_point(b.axis.point), b.radius, rounding);
    EXPECT_EQ(HXL3_two_circles_tangent_side(placed, a, b).code, code);
  }
  HXL3_ray_3d placed = line();
  // The circle of radius 2 lies inside that of radius 5, since 0.5 + 2 < 5, so they have no common
  // tangent.
  EXPECT_EQ(HXL3_place_line_tangent_to_two_circles(placed, a, circle({0.5, 0, 0}, 5), {}), HXL3_no_placement);
  // Circles this close count as one, and the result is the 3 of a single circle.
  EXPECT_EQ(HXL3_place_line_tangent_to_two_circles(placed, a, circle({1e-9, 0, 0}, 2), {}), 3);
}

}  // namespace
