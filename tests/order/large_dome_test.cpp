#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "application/application.h"

namespace {

// A closed shell of triangles, ring by ring between two poles. No bar is too many.
TEST(large_dome, gives_way_a_little_for_a_changed_length) {
  constexpr int rings = 16, round = 20;
  application app;
  std::vector<application::geometry*> points;
  const auto add = [&](double down, double about) {
    points.push_back(app.point(
        10 * vec{std::sin(down) * std::cos(about), std::sin(down) * std::sin(about), std::cos(down)}));
  };
  for (int ring = 0; ring < rings; ++ring)
    for (int i = 0; i < round; ++i)
      add(std::numbers::pi * (ring + 1) / (rings + 1), 2 * std::numbers::pi * (i + 0.5 * ring) / round);
  add(0, 0);
  add(std::numbers::pi, 0);
  std::vector<application::dimension*> bars;
  const auto join = [&](int a, int b) {
    bars.push_back(app.distance(points[a], points[b], length(points[a]->at - points[b]->at)));
  };
  for (int ring = 0; ring < rings; ++ring)
    for (int i = 0; i < round; ++i) {
      const int at = ring * round + i, before = ring * round + (i + round - 1) % round;
      join(at, before);
      join(at, ring + 1 < rings ? at + round : rings * round + 1);
      join(at, ring == 0 ? rings * round : at - round + (i + 1 < round ? 1 : 1 - round));
    }
  app.evaluate();
  for (const std::size_t changed : {100, 500, 800}) {
    std::vector<vec> before;
    for (const auto* point : points) before.push_back(point->at);
    bars[changed]->value *= 1.002;
    app.re_evaluate();
    EXPECT_TRUE(app.satisfied()) << changed;
    double farthest = 0;
    for (std::size_t i = 0; i < points.size(); ++i)
      farthest = std::max(farthest, length(points[i]->at - before[i]));
    EXPECT_LT(farthest, 0.05) << changed;
  }
}

}  // namespace
