/*
 * Draws lines, points and circles, evaluates them, changes one driving value and evaluates again,
 * to see on which side of each other they end up. Most of the constraints have a solution on
 * either side, so being satisfied isn't enough, and the tests compare coordinates or distances of
 * centres as well. The sketch keeps its drawing in one fixed plane and checks after each change
 * that all is satisfied. The side comes from the places of the first evaluation, so that has to
 * come before the change.
 */
#include <gtest/gtest.h>

#include "application/application.h"

// What is drawn on one side of a line or circle in its plane stays there, whatever values change.

namespace {

using in_memory::dimension, in_memory::geometry;

const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

struct sketch : application {
  geometry* paper = fixed(plane({}, z));

  geometry* draw(geometry* drawn) { return coincident(drawn, paper), drawn; }
  // The geometries aren't drawn anew, so the evaluation starts from where the last one left them.
  void re_evaluate_with(dimension* changed, double value) {
    changed->value = value;
    re_evaluate();
    EXPECT_TRUE(satisfied()) << value;
  }
};

TEST(sides_in_plane, are_kept_when_an_edge_passes_its_hole) {
  // At 95 the edge stays short of the centres at x = 90, at 85 it has passed them. At 80 it is 10
  // from them again, but on the wrong side, so they must still move to 70.
  for (const double length : {95, 85, 80, 70}) {
    sketch plate;
    auto *left = plate.fixed(plate.line({}, y)), *right = plate.draw(plate.line({100, 0, 0}, y));
    plate.parallel(left, right);
    auto* width = plate.distance(left, right, 100);
    auto *hole = plate.draw(plate.point({90, 10, 0})), *round = plate.draw(plate.circle({90, 50, 0}, z, 10));
    plate.radius(round, 10);
    plate.distance(hole, right, 10);
    plate.tangent(round, right);
    plate.evaluate();
    plate.re_evaluate_with(width, length);
    EXPECT_NEAR(hole->at.x, length - 10, 1e-6);
    EXPECT_NEAR(round->at.x, length - 10, 1e-6);
  }
}

// The same for walls, where the hole already is at its distance, but on the other side.
TEST(sides, are_kept_when_a_wall_passes_its_hole) {
  application block;
  auto *left = block.fixed(block.plane({}, x)), *right = block.plane({100, 0, 0}, x);
  auto* width = block.distance(left, right, 100);
  auto* hole = block.point({90, 10, 0});
  block.distance(hole, right, 10);
  block.evaluate();
  // The hole at 90 is 10 from the wall at 80 without moving, yet it has to go to 70.
  width->value = 80;
  block.re_evaluate();
  EXPECT_NEAR(hole->at.x, 70, 1e-6);
}

TEST(sides_in_plane, keep_circles_beside_or_within_each_other) {
  // With a radius of 50, the small circle that was drawn beside, 40 from the centre, would touch
  // from within as it is, since 50 - 10 = 40. It must go out to 60.
  for (const bool is_within : {false, true})
    for (const double radius : {45, 50, 70}) {
      sketch gear;
      auto *large = gear.draw(gear.circle({}, z, 30)),
           *small = gear.draw(gear.circle({is_within ? 20.0 : 40.0, 0, 0}, z, 10));
      gear.concentric(large, gear.fixed(gear.line({}, z)));
      gear.radius(small, 10);
      auto* asked = gear.radius(large, 30);
      gear.tangent(large, small);
      gear.evaluate();
      gear.re_evaluate_with(asked, radius);
      EXPECT_NEAR(length(small->at - large->at), is_within ? radius - 10 : radius + 10, 1e-6);
    }
}

// The point is on both where they touch, and not a little beside that.
TEST(sides_in_plane, lead_a_point_to_where_a_line_touches_a_circle) {
  for (const double start : {8.0, 8.9, 9.5}) {
    sketch corner;
    auto *round = corner.fixed(corner.circle({9, 9, 0}, z, 9)), *up = corner.fixed(corner.line({}, y));
    auto* end = corner.draw(corner.point({0, start, 0}));
    corner.coincident(end, round);
    corner.coincident(end, up);
    corner.tangent(round, up);
    corner.evaluate();
    // Near the contact, a point on the line that is off by d is only about d² / 18 off the circle:
    // for 1e-4 that is less than 1e-9. So a check of the constraints alone would miss it.
    EXPECT_NEAR(end->at.y, 9, 1e-7);
  }
}

}  // namespace
