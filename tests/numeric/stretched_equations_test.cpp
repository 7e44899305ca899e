/*
 * Checks with a short and a long sum of distances that all of them take an equal share of the
 * change.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "application/application.h"

namespace {

// A long equation is solved in pieces.
TEST(stretched_equations, change_all_variables_alike_as_short_ones_do) {
  for (const int count : {20, 300}) {
    application app;
    std::vector<application::geometry*> points;
    std::vector<in_memory::term> terms;
    for (int i = 0; i < count; ++i) {
      points.push_back(app.point({double(i), 1, 0}));
      auto* distance = app.distance(points.back(), app.fixed(app.point({double(i), 0, 0})), 1);
      terms.push_back({1, app.value_of(distance)});
    }
    // The distances start at 1 and must add up to 1.1 * count, so an equal share is 1.1 for each.
    // Every point can still circle its fixed one and remains under-defined.
    app.linear(terms, -1.1 * count);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << count;
    for (const auto* point : points) EXPECT_NEAR(point->at.y, 1.1, 1e-6) << count;
    EXPECT_TRUE(std::ranges::all_of(points, [&](auto* point) {
      return app.status(point) == HXL3_G_UNDER_DEFINED;
    })) << count;
  }
}

}  // namespace
