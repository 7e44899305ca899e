/*
 * Checks the step from the value an application asks for to the value required between centres,
 * axes or planes. The type of the dimension, the radii of its ends and a position code determine
 * that value. One group of tests sets the code by hand or takes it from the current position;
 * another first selects the code for the requested distance and sides. The last test counts the
 * degrees of freedom that a dimension removes.
 */
#include "model/dimension_value.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "support/dimension_fixture.h"

namespace {

class dimension_value : public dimension_fixture {};

TEST_F(dimension_value, depends_on_the_type_and_the_position_code) {
  const HXL3_geometry &point = known(app.point({})), &line = known(app.line({}, {0, 0, 1})),
                      &plane = known(app.plane({}, {0, 0, 1})), &ball = known(app.sphere({}, 2));
  // With this code, the radius of 2 is taken off the value.
  constexpr auto outside = HXL3_position_code::from_sides(0, 2, true);
  const struct {
    const char* description;
    std::int32_t type;
    const HXL3_geometry &g1, &g2;
    HXL3_position_code code;
    // The data asks for 5 in each case, but only the distances use it: 5 - 2 = 3 for the ball and
    // 5 for the plane. A coincidence starts from 0 instead, which gives 0 - 2 = -2, and a right
    // angle has its own fixed value.
    double required;
  } cases[] = {
      {"distance from the near side of a ball", HXL3_DISTANCE, point, ball, outside, 3},
      {"distance that has no sides", HXL3_DISTANCE, point, plane, {}, 5},
      {"point on a ball", HXL3_COINCIDENT, point, ball, outside, -2},
      {"ball whose centre lies in a plane", HXL3_COINCIDENT, plane, ball, outside, 0},
      {"one centre", HXL3_CONCENTRIC, ball, ball, outside, 0},
      {"right angle", HXL3_PERPENDICULAR, line, plane, {}, std::numbers::pi / 2},
  };
  for (const auto& c : cases) {
    const HXL3_dimension_data data(nullptr, HXL3_int_dim_tvb(c.type, 5), nullptr, &c.g1, &c.g2);
    EXPECT_DOUBLE_EQ(HXL3_dimension_required_value(data, c.g1, c.g2, c.code, false), c.required)
        << c.description;
  }
}

// The required distance between the centres must result in the requested distance between the boundaries.
TEST_F(dimension_value, between_boundaries_gives_the_distance_between_centres) {
  const struct {
    const char* description;
    application::geometry* first;
    application::geometry* second;
  } cases[] = {
      {"point outside a sphere", app.point({8, 0, 0}), app.sphere({1, 0, 0}, 2)},
      {"point in a sphere", app.point({2, 0, 0}), app.sphere({1, 0, 0}, 2)},
      {"sphere around a point", app.sphere({1, 0, 0}, 2), app.point({2, 0, 0})},
      {"spheres apart", app.sphere({-4, 3, 0}, 2), app.sphere({9, 3, 0}, 5)},
      {"sphere in a sphere", app.sphere({1, 0, 0}, 1), app.sphere({3, 0, 0}, 7)},
      {"sphere around a sphere", app.sphere({3, 0, 0}, 7), app.sphere({1, 0, 0}, 1)},
      {"spheres that touch", app.sphere({-4, 3, 0}, 2), app.sphere({3, 3, 0}, 5)},
      {"sphere that touches another from inside", app.sphere({1, 0, 0}, 1), app.sphere({3, 0, 0}, 3)},
      {"and the other way round", app.sphere({3, 0, 0}, 3), app.sphere({1, 0, 0}, 1)},
      {"pipe beside a line", app.line({7, 0, 1}, {0, 0, 1}), app.cylinder({1, 0, 0}, {0, 0, 1}, 2)},
      {"pipe in a pipe", app.cylinder({1, 0, 0}, {0, 0, 1}, 2), app.cylinder({2, 0, 0}, {0, 0, 1}, 6)},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.description);
    // The value is a placeholder, replaced by the measured distance below before the dimension is
    // joined.
    auto* asked = app.distance(c.first, c.second, 0)->to_boundary();
    HXL3_geometry &g1 = known(c.first), &g2 = known(c.second);
    HXL3_vec_3d p1, p2, centre1, centre2;
    HXL3_closest_points(p1, p2, g1, g2);
    // The two flags select the centres or axes instead of the boundaries.
    HXL3_closest_points(centre1, centre2, g1, g2, true, true);
    // For the sphere of radius 1 in that of radius 7, the centres are 2 apart and the boundaries 7
    // - 1 - 2 = 4. From this 4, the required value must lead back to 2. For the spheres apart, 6 +
    // 2 + 5 = 13.
    asked->value = distance(p1, p2);
    const joined d(*this, asked);
    // The sign depends on the position code, so only the magnitude is compared with the distance.
    EXPECT_NEAR(std::abs(HXL3_dimension_required_value(d.data, d.g1, d.g2, d.data.position_code, false)),
                distance(centre1, centre2), 1e-9);
  }
}

TEST_F(dimension_value, ignores_the_radius_of_an_end_measured_at_its_axis) {
  application::geometry *ball = app.sphere({}, 2), *pipe = app.cylinder({2, 0, 0}, {0, 0, 1}, 1);
  // Only the ball has a help point; the pipe is measured at its axis. Its radius of 1 must not
  // count, so the result is 0 + 2 = 2.
  const joined d(*this, app.distance(ball, pipe, 0)->to_point(ball, {2, 0, 0}));
  EXPECT_DOUBLE_EQ(HXL3_dimension_required_value(d.data, d.g1, d.g2, d.data.position_code, false), 2);
}

// The distance of a centre on the other side of a plane is negative if a side is specified.
TEST_F(dimension_value, selects_a_position_with_the_requested_distance_and_sides) {
  auto *outside = app.point({9, 0, 0}), *inside = app.point({2, 0, 0});
  auto *ball = app.sphere({1, 0, 0}, 2), *shell = app.sphere({0, 0, 0}, 6), *wall = app.plane({}, {1, 0, 0});
  const auto in_front = HXL3_HALF_SPACE_POSITIVE, behind = HXL3_HALF_SPACE_NEGATIVE;
  // These distances are measured to the boundaries, while the required values in the table apply
  // to the centres.
  const auto asked = [this](auto* a, auto* b, double value) {
    return app.distance(a, b, value)->to_boundary();
  };
  const struct {
    const char* description;
    application::dimension* dimension;
    // A point 1.5 inside the ball of radius 2 is 2 - 1.5 = 0.5 from its centre. A distance of 5
    // doesn't fit inside, so the point goes outside, at 5 + 2 = 7. The ball in the shell needs 6 -
    // 2 - 1 = 3, but with 4.5 no room is left and it moves out, to 6 + 2 + 4.5 = 12.5. Behind the
    // wall, 1.5 - 2 = -0.5 puts the centre on the other side.
    double required;
  } cases[] = {
      {"point in a ball", asked(inside, ball, 1.5), 0.5},
      {"farther from the boundary than the centre is", asked(inside, ball, 5), 7},
      {"out of the ball", asked(inside, ball, 1)->on_side(ball, in_front), 3},
      {"into the ball", asked(outside, ball, 1)->on_side(ball, behind), 1},
      {"ball in a shell", asked(ball, shell, 1), 3},
      {"ball that no longer fits into it", asked(ball, shell, 4.5), 12.5},
      {"ball that a wall cuts", asked(wall, ball, 1.5), 3.5},
      {"with most of it in front", asked(wall, ball, 1.5)->on_side(wall, in_front), 3.5},
      {"with most of it behind", asked(wall, ball, 1.5)->on_side(wall, behind), -0.5},
  };
  for (const auto& c : cases) {
    const joined d(*this, c.dimension);
    // The current position is only where the choice starts. A side that was given or a distance
    // that doesn't fit can lead to another code, and the required value has to be computed with
    // that one.
    const HXL3_position_code code =
        HXL3_dimension_requested_position(d.data, d.g1, d.g2, d.data.position_code);
    EXPECT_NEAR(HXL3_dimension_required_value(d.data, d.g1, d.g2, code, false), c.required, 1e-12)
        << c.description;
  }
}

TEST_F(dimension_value, counts_the_freedoms_that_it_removes) {
  auto* point = app.point({0, 0, 0});
  auto* line = app.line({0, 0, 0}, {1, 0, 0});
  auto* plane = app.plane({0, 0, 0}, {0, 0, 1});
  auto* ball = app.sphere({0, 0, 0}, 1);
  const struct {
    application::dimension* dimension;
    // Coincident balls lose one freedom more than concentric ones, for their equal radii. Parallel
    // directions fix two angles, perpendicular ones a single angle. For the line and the plane,
    // that is the angle between the line and the normal.
    int freedoms;
  } cases[] = {
      {app.coincident(point, app.point({0, 0, 0})), 3},
      {app.coincident(point, plane), 1},
      {app.coincident(line, point), 2},
      {app.coincident(ball, app.sphere({0, 0, 0}, 1)), 4},
      {app.concentric(ball, app.sphere({0, 0, 0}, 2)), 3},
      {app.coincident(app.circle({}, {0, 0, 1}, 2), app.cylinder({}, {0, 0, 1}, 2)), 3},
      {app.tangent(line, app.circle({}, {0, 0, 1}, 2)), 1},
      {app.distance(line, app.line({0, 1, 0}, {1, 0, 0}), 1), 1},
      {app.parallel(line, app.line({0, 1, 0}, {1, 0, 0})), 2},
      {app.perpendicular(line, plane), 1},
  };
  for (const auto& c : cases) {
    const joined d(*this, c.dimension);
    EXPECT_EQ(HXL3_dimension_n_dof(d.data, d.g1, d.g2), c.freedoms) << c.dimension->type;
  }
}

}  // namespace
