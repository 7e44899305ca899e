/*
 * Follows help points through the motions of their geometry. A dimension is joined, its geometries
 * are moved, and its help points are searched again, starting from the places they had. The tests
 * compare the measured distance with the stored place, then run whole steps with output, undo and
 * commit. They also cover a search that finds no solution and a distance between centres, which
 * doesn't use help points.
 */
#include "model/dimension_help_points.h"

#include <gtest/gtest.h>

#include <cmath>

#include "support/dimension_fixture.h"

namespace {

class dimension_help_points : public dimension_fixture {};

TEST_F(dimension_help_points, stay_on_their_side_of_round_geometry) {
  auto* ball = app.sphere({0, 0, 0}, 2);
  const struct {
    const char* description;
    application::geometry* other;
    double motion;  // along x
    // Negative if the ends overlap. The point at 5 - 3.5 = 1.5 is 1.5 - 2 = -0.5 from the
    // boundary. The point that starts inside, at 1.5, ends at 5 and is measured from the far side
    // of the ball: 5 + 2 = 7.
    double distance;
  } cases[] = {
      {"point, farther out", app.point({5, 0, 0}), 4, 7},
      {"round to the back", app.point({5, 0, 0}), -10, 3},
      {"into the ball, where there is no outside", app.point({5, 0, 0}), -3.5, -0.5},
      {"out of the ball, still within its far side", app.point({1.5, 0, 0}), 3.5, 7},
      {"plane, through the ball to its back", app.plane({5, 0, 0}, {1, 0, 0}), -10, 3},
      {"into the ball", app.plane({5, 0, 0}, {1, 0, 0}), -4, -1},
      {"boundary of another ball, round to the back", app.sphere({6, 0, 0}, 1), -12, 3},
      {"too near, with its own far side as far as asked", app.sphere({6, 0, 0}, 1), -10, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.description);
    // In the last case the other ball ends up at -4 and reaches from -3 to -5. Its far side is 3
    // from the boundary at -2, just as asked, but the near side must still be chosen, which gives
    // 1.
    const double asked = 3;
    joined d(*this, app.distance(ball, c.other, asked)->to_boundary()->to_point(ball, {2, 0, 0}));
    d.g2.apply_current(HXL3_transform_3d::translation_by({c.motion, 0, 0}));
    double measured = 0;
    EXPECT_TRUE(HXL3_dimension_measured_distance(d.data, measured, d.g1, d.g2, d.data.position_code, &asked));
    EXPECT_NEAR(measured, c.distance, 1e-9);

    HXL3_dimension_refresh_help_points(d.data, d.g1, d.g2, d.data.position_code);
    const HXL3_vec_3d place = d.data.help_point_position(d.g1);
    // The stored place must agree with the measured distance. This distance has no sign, hence the
    // absolute value.
    EXPECT_NEAR(distance(place, d.g2.closest_point_to(place)), std::abs(c.distance), 1e-9);
  }
}

TEST_F(dimension_help_points, move_with_their_geometry_in_each_step) {
  auto* ball = app.sphere({0, 0, 0}, 2);
  auto* distance = app.distance(ball, app.point({0, 5, 0}), 3)->to_point(ball, {0, 2, 0});
  joined d(*this, distance);
  const auto for_both = [&d](auto step) { step(d.g1), step(d.g2); };
  const auto output = [&] {
    d.data.output_help_points();
    for_both([](HXL3_geometry& g) { g.output_to_application(); });
  };
  // Geometries and help points are undone separately and must stay in step before both are
  // reported.
  const auto undo = [&] {
    for_both([](HXL3_geometry& g) { g.undo(); });
    d.data.undo_help_points();
    output();
  };
  // The second round starts where the first was committed, with the help point at x = 9.
  for (double start : {0.0, 9.0}) {
    for_both([](HXL3_geometry& g) { g.clear_change(); });
    d.data.reload_free_help_points();
    HXL3_help_point place(d.g1);
    HXL3_help_point_location(d.g1, d.data, place);
    EXPECT_TRUE(coincident(place.point(), {start, 2, 0}));

    for_both([](HXL3_geometry& g) { g.apply_current(HXL3_transform_3d::translation_by({9, 0, 0})); });
    HXL3_dimension_refresh_help_points(d.data, d.g1, d.g2, d.data.position_code);
    output();
    EXPECT_NEAR(distance->first.point.x, start + 9, 1e-9);
    // Goes back over both rounds, not just the last step: in the second round from 18 to 0, not to
    // 9. Another undo restores what the first one took away.
    undo();
    EXPECT_NEAR(distance->first.point.x, 0, 1e-9);
    undo();
    EXPECT_NEAR(distance->first.point.x, start + 9, 1e-9);

    // Ends the step for the geometries and then for the help points, so that the next round can
    // start from the new places.
    for_both([](HXL3_geometry& g) { g.commit(), g.update_cache(); });
    d.data.commit_help_points();
  }
}

TEST_F(dimension_help_points, move_with_the_geometry_if_the_search_fails) {
  auto* ball = app.sphere({0, 0, 0}, 2);
  joined d(*this, app.distance(ball, app.point({5, 0, 0}), 3)->to_point(ball, {2, 0, 0}));
  d.g1.apply_current(HXL3_transform_3d::translation_by({4, 7, 0}));
  // The centre of the ball is now at (4, 7, 0) and the point at (5, 7, 0), only 1 away, so it
  // can't be 3 outside. Each place just takes on the motion of its own geometry, such as 2 + 4 = 6
  // for the ball.
  d.g2.apply_current(HXL3_transform_3d::translation_by({0, 7, 0}));  // into the ball
  HXL3_help_point place1(d.g1), place2(d.g2);
  HXL3_update_help_points(d.data, d.g1, d.g2, d.data.position_code, place1, place2);
  EXPECT_TRUE(coincident(place1.point(), {6, 7, 0}));
  EXPECT_TRUE(coincident(place2.point(), {5, 7, 0}));
}

TEST_F(dimension_help_points, are_ignored_for_distances_between_centres) {
  auto* curtain = app.sweep(in_memory::along_x, {0, 1, 0});
  // The centre is 5 above the curtain and the boundary 5 - 2 = 3, so the two results show which
  // end was used.
  auto* ball = app.sphere({0.5, 0, 5}, 2);
  const joined d(*this, app.distance(curtain, ball, 3)->to_boundary()->to_parameter(curtain, 0));
  double measured = 0;
  EXPECT_TRUE(HXL3_dimension_measured_distance(d.data, measured, d.g1, d.g2, d.data.position_code));
  EXPECT_NEAR(measured, 3, 1e-9);
  EXPECT_TRUE(HXL3_dimension_centre_distance(d.data, measured, d.g1, d.g2));
  EXPECT_NEAR(measured, 5, 1e-9);
}

}  // namespace
