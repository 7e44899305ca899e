#include <gtest/gtest.h>

#include "application/application.h"

namespace {

// A curve from the origin to a point that moves. Whoever shapes it has to ask where the point has gone.
TEST(dependence, shapes_a_curve_after_the_geometry_that_it_follows) {
  application app;
  auto* origin = app.fixed(app.point({0, 0, 0}));
  auto* end = app.point({3, 0, 0});
  auto* curve = app.curve([&](double t) {
    double motion[4][4];
    HXL3_enquire_transform2(app.system(), end->node, motion, nullptr);
    const vec to = end->at + vec{motion[0][3], motion[1][3], motion[2][3]};
    return in_memory::curve_point{t * to, to, {}};
  });
  auto* follower = app.point({1, 1, 0});
  app.dependence(curve, end);
  app.distance(end, origin, 5);
  app.coincident(follower, curve);
  app.distance(follower, origin, 2);
  app.evaluate();
  EXPECT_GT(curve->n_regenerations, 0);
  EXPECT_NEAR(length(end->at), 5, 1e-8);
  EXPECT_NEAR(length(follower->at - 0.4 * end->at), 0, 1e-8);
}

}  // namespace
