/*
 * Solves small models in which a curve takes its shape from a point or from another curve, and
 * checks what the solver makes of them. The evaluator reads the driving geometry afresh at each
 * call, so the curve holds no shape of its own. The dependence has to be declared to the
 * application as well, since the evaluator alone doesn't reveal what it reads. Each test then adds
 * dimensions, evaluates or drags, and looks at positions and statuses.
 */
#include <gtest/gtest.h>

#include "application/application.h"

namespace {

using in_memory::geometry;

// A curve from the origin to a point, wherever that goes. Whoever shapes it has to ask where the point is
// now.
struct string_to {
  geometry *end, *curve;

  string_to(application& app, const vec& at) : end(app.point(at)) {
    // The evaluator keeps a pointer to this object, so the object must stay in place for as long
    // as the curve may be evaluated.
    curve = app.curve(
        [&app, this](double t) {
          double motion[4][4] = {};
          for (int i = 0; i < 4; ++i) motion[i][i] = 1;
          // The motion starts as the identity, so an end that has no node yet is taken just where
          // it stands.
          if (end->node) HXL3_enquire_transform2(app.system(), end->node, motion, nullptr);
          const auto moved = [&](const double* row) {
            return dot(vec{row[0], row[1], row[2]}, end->at) + row[3];
          };
          const vec to{moved(motion[0]), moved(motion[1]), moved(motion[2])};
          // Straight from the origin at t = 0 through the end at t = 1 to twice as far at t = 2,
          // with a constant first derivative and no second.
          return in_memory::curve_point{t * to, to, {}};
        },
        {0, 2});
    app.dependence(curve, end);
  }
};

TEST(dependence, shapes_a_curve_after_the_geometry_that_it_follows) {
  application app;
  const string_to string(app, {3, 0, 0});
  auto* origin = app.fixed(app.point({0, 0, 0}));
  auto* follower = app.point({1, 1, 0});
  app.distance(string.end, origin, 5);
  app.coincident(follower, string.curve);
  app.distance(follower, origin, 2);
  app.evaluate();
  EXPECT_GT(string.curve->n_regenerations, 0);
  EXPECT_NEAR(length(string.end->at), 5, 1e-8);
  // The follower is 2 from the origin and the end 5, so it sits at 2 / 5 = 0.4 of the way.
  EXPECT_NEAR(length(follower->at - 0.4 * string.end->at), 0, 1e-8);
}

TEST(dependence, is_all_that_moves_a_curve) {
  application app;
  const string_to string(app, {4.8, 1.5, 0});
  auto* bead = app.point({3, 0.1, 0});
  app.coincident(string.end, app.fixed(app.point({5, 0, 0})));
  app.coincident(bead, string.curve)->to_parameter(string.curve, 0.6);
  app.distance(bead, app.fixed(app.point({3, -1.5, 0})), 1.6);
  app.evaluate();
  EXPECT_EQ(string.curve->n_moves, 0);
  // The bead isn't held at 0.6: 1.6 from a point 1.5 below the line leaves it sqrt(0.31), about
  // 0.56, to one side of x = 3.
  EXPECT_NEAR(bead->at.y, 0, 1e-6);
}

TEST(dependence, of_a_curve_on_another_one_is_followed_in_a_drag) {
  application app;
  const string_to string(app, {5, 0, 0});
  auto* above = app.curve(
      [&string](double t) {
        in_memory::curve_point there = string.curve->evaluate(t);
        there.point.z += 1;
        return there;
      },
      {0, 2});
  app.dependence(above, string.curve);
  auto* bead = app.point({2, 0, 1});
  app.coincident(bead, above);
  app.drag({string.end}, motion::translation({-2, 4, 0}));
  EXPECT_EQ(app.status(above), HXL3_G_UNDER_DEFINED);
  // The drag takes the end to (3, 4, 0), so the bead must lie in that direction from (0, 0, 1),
  // wherever it slides to.
  EXPECT_NEAR(length(cross(bead->at - vec{0, 0, 1}, {3, 4, 0})), 0, 1e-8);
}

TEST(dependence, is_told_when_a_curve_that_follows_fixed_geometry_misses) {
  application app;
  const string_to string(app, {3, 0, 0});
  app.fixed(string.end);
  // The curve covers x from 0 to 6 on the axis, so these points are 34 and 50 away from it and
  // neither distance of 4 can be met.
  for (const vec& far : {vec{40, 0, 0}, vec{0, 50, 0}})
    app.distance(string.curve, app.fixed(app.point(far)), 4);
  app.evaluate();
  EXPECT_FALSE(app.satisfied());
}

TEST(dependence, lets_a_curve_find_through_a_fixed_point) {
  application app;
  const string_to string(app, {5, 0.02, 0});
  app.coincident(app.fixed(app.point({3, 0, 0})), string.curve)->to_parameter(string.curve, 0.6);
  app.evaluate();
  // Only the end is free to move here, so it has to drop from y = 0.02 for the curve to pass
  // through the fixed point.
  EXPECT_NEAR(string.end->at.y, 0, 1e-6);
}

// The curve always leads through its end.
TEST(dependence, leaves_all_where_it_is_when_a_distance_can_never_change) {
  application app;
  const string_to string(app, {3, 0, 0});
  auto* wrong = app.distance(string.end, string.curve, 5);
  app.evaluate();
  // Compared exactly, because a dimension that can't be met mustn't shift the end even by a
  // rounding error.
  EXPECT_EQ(length(string.end->at - vec{3, 0, 0}), 0);
  EXPECT_EQ(app.status(wrong), HXL3_D_NOT_CONSISTENT_DIMENSIONS);
}

}  // namespace
