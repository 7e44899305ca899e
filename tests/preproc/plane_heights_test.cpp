#include <gtest/gtest.h>

#include <cmath>

#include "application/application.h"
#include "nodes/dimensions/d_node.h"

namespace {

const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

// Two pipes at one height over a floor can only have a distance if they are parallel. The height may also be
// known by way of other planes, or of another body.
TEST(plane_heights, make_lines_at_one_height_parallel) {
  enum class support { floor, shelf, block };
  for (const double off : {0.01, 0.3})
    for (const support by : {support::floor, support::shelf, support::block}) {
      application app;
      auto *floor = app.fixed(app.plane({}, z)), *first = app.fixed(app.line(z, x)),
           *second = app.line(2.05 * y + z, {std::cos(off), std::sin(off), 0}), *shelf = app.plane(3 * z, -z),
           *foot = app.plane({}, z);
      if (by == support::floor) app.distance(floor, second, 1);
      if (by == support::shelf) {
        app.distance(floor, shelf, 3);
        app.distance(shelf, second, 2);
      }
      if (by == support::block) {
        app.set({foot, second});
        app.coincident(foot, floor);
      }
      auto* apart = app.distance(first, second, 2);
      app.evaluate();
      EXPECT_TRUE(app.satisfied());
      EXPECT_TRUE(app.node(apart)->implies_parallel()) << off << static_cast<int>(by);
      EXPECT_NEAR(second->at.z, 1, 1e-6) << off << static_cast<int>(by);
      EXPECT_NEAR(length(cross(first->along, second->along)), 0, 1e-6) << off << static_cast<int>(by);
    }
}

}  // namespace
