/*
 * Checks that a point and a line, both drawn a little off, come to touch an exponential curve at a
 * given parameter, for 40 parameters from -1.5 to 1.23.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "application/application.h"

namespace {

in_memory::curve_point slope(double t) {
  return {{t, std::exp(t), 0}, {1, std::exp(t), 0}, {0, std::exp(t), 0}};
}

// A point on a curve and its tangent, disturbed.
TEST(tangents, go_through_the_points_where_they_touch) {
  for (int i = 0; i < 40; ++i) {
    application app;
    const double t = -1.5 + 0.07 * i;
    const auto [at, along, bend] = slope(t);
    auto* curve = app.curve(slope, {-2, 2});
    auto *point = app.point(at + vec{0.3, -0.2, 0.1}),
         *tangent = app.line(at - along, along + vec{0, 0.2, 0.1});
    app.coincident(point, curve)->to_parameter(curve, t);
    app.tangent(tangent, curve)->to_parameter(curve, t);
    app.coincident(point, tangent);
    // Odd rounds leave the curve free, so that it may move as well.
    if (i % 2 == 0) app.fixed(curve);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << i;
  }
}

}  // namespace
