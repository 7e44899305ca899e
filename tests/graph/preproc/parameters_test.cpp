// Geometry that meets a curve or surface at one place.

#include <gtest/gtest.h>

#include <cmath>

#include "application/application.h"

namespace {

using geometry = in_memory::geometry;

in_memory::curve_point slope(double t) {
  return {{t, std::exp(t), 0}, {1, std::exp(t), 0}, {0, std::exp(t), 0}};
}

// A point on a curve, and the tangent there.
struct places_on_a_curve : testing::Test {
  application app;

  const vec at = slope(0.5).point, along = slope(0.5).first;
  geometry* curve = app.curve(slope, {-2, 2});
  geometry* point = app.point(at);
  geometry* tangent = app.line(at + along, along);
  application::dimension* of_point = app.coincident(point, curve)->to_parameter(curve, 0.5);
  application::dimension* of_tangent = app.tangent(tangent, curve)->to_parameter(curve, 0.5);
};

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
    if (i % 2 == 0) app.fixed(curve);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << i;
  }
}

}  // namespace
