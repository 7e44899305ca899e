/*
 * Builds a dome from points and the distances between them as drawn, then changes single lengths
 * and evaluates again. One test bounds how far the points travel after slight changes; the other
 * asks for a solution after a change by a fifth. Both pick bars by index, so they depend on the
 * order in which the constructor joins the points.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "application/application.h"
#include "support/solved_by.h"

namespace {

// A closed shell of triangles, ring by ring between two poles. No bar is too many.
struct dome {
  dome(int rings, int round) {
    const auto add = [this](double down, double about) {
      points.push_back(app.point(
          10 * vec{std::sin(down) * std::cos(about), std::sin(down) * std::sin(about), std::cos(down)}));
    };
    for (int ring = 0; ring < rings; ++ring)
      for (int i = 0; i < round; ++i)
        add(std::numbers::pi * (ring + 1) / (rings + 1), 2 * std::numbers::pi * (i + 0.5 * ring) / round);
    // The poles come last, so that point i of a ring keeps the index ring * round + i.
    add(0, 0);
    add(std::numbers::pi, 0);
    const auto join = [this](int a, int b) {
      bars.push_back(app.distance(points[a], points[b], length(points[a]->at - points[b]->at)));
    };
    for (int ring = 0; ring < rings; ++ring)
      for (int i = 0; i < round; ++i) {
        // Three bars start at each ring point, so bar 3 * at + k is its k-th. With the two poles
        // that makes 3 * points - 6 bars.
        const int at = ring * round + i, before = ring * round + (i + round - 1) % round;
        join(at, before);
        join(at, ring + 1 < rings ? at + round : rings * round + 1);
        join(at, ring == 0 ? rings * round : at - round + (i + 1 < round ? 1 : 1 - round));
      }
  }
  application app;
  std::vector<application::geometry*> points;
  std::vector<application::dimension*> bars;
};

TEST(large_dome, gives_way_a_little_for_a_changed_length) {
  dome large(16, 20);
  large.app.evaluate();
  for (const std::size_t changed : {100, 500, 800}) {
    std::vector<vec> before;
    for (const auto* point : large.points) before.push_back(point->at);
    // The dome is kept between rounds, so the last one runs with three bars lengthened.
    large.bars[changed]->value *= 1.002;
    large.app.re_evaluate();
    EXPECT_TRUE(large.app.satisfied()) << changed;
    EXPECT_TRUE(was_solved_by(large.app, "plan: whole block")) << changed;
    double farthest = 0;
    for (std::size_t i = 0; i < large.points.size(); ++i)
      farthest = std::max(farthest, length(large.points[i]->at - before[i]));
    EXPECT_LT(farthest, 0.05) << changed;
  }
}

// There a point next to the bar has to go behind its neighbours.
TEST(large_dome, is_dented_by_a_length_that_is_far_longer) {
  // Bar 72 = 3 * 24 joins the ring neighbours 24 and 35, and bar 196 = 3 * 65 + 1 leads down from
  // 65 to 77.
  for (const std::size_t changed : {72, 196}) {
    dome dented(7, 12);
    dented.bars[changed]->value *= 1.2;
    dented.app.evaluate();
    EXPECT_TRUE(dented.app.satisfied()) << changed;
  }
}

}  // namespace
