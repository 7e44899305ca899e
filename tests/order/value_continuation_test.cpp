/*
 * Changes one bar of a flat truss and checks that no triangle turns over on the way to the new
 * lengths. The same shapes are tried at two scales, with both numbers given to the application
 * scaled alike. A last test shrinks a length until almost nothing is left.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

#include "application/application.h"

namespace {

// A strip of triangles on a table.
struct truss {
  application app;
  std::vector<application::geometry*> nodes;
  std::vector<application::dimension*> bars;

  truss(double unit, int count, auto random_part) : app(1e-4 * unit, 1000 * unit) {
    application::geometry* table = app.fixed(app.plane({}, {0, 0, 1}));
    for (int i = 0; i < count; ++i) {
      nodes.push_back(app.point(unit * vec{0.5 * i + random_part(0.3), 0.9 * (i % 2) + random_part(0.3), 0}));
      app.coincident(nodes[i], table);
      // From the third node on, two bars lead back to the two nodes before, and each such node
      // closes one triangle.
      for (int k = std::max(0, i - 2); k < i; ++k)
        bars.push_back(app.distance(nodes[i], nodes[k], length(nodes[i]->at - nodes[k]->at)));
    }
  }
  std::vector<bool> orientations() const {
    std::vector<bool> found;
    // The sign tells on which side of its two predecessors a node lies, which the lengths alone
    // leave open.
    for (std::size_t i = 2; i < nodes.size(); ++i)
      found.push_back(cross(nodes[i - 1]->at - nodes[i]->at, nodes[i - 2]->at - nodes[i]->at).z > 0);
    return found;
  }
};

TEST(value_continuation, turns_no_triangle_over_in_any_unit) {
  std::mt19937 random(1);
  const auto random_part = [&random](double of) { return std::uniform_real_distribution(0.0, of)(random); };
  int solved = 0;
  for (int i = 0; i < 400; ++i) {
    truss drawn(i < 200 ? 1 : 1e-5, 4 + i % 12, random_part);
    drawn.app.evaluate();
    const std::vector<bool> before = drawn.orientations();
    // The factor lies between exp(-1.2) and exp(1.2), about 0.3 to 3.3.
    drawn.bars[random() % drawn.bars.size()]->value *= std::exp(random_part(2.4) - 1.2);
    drawn.app.re_evaluate();
    if (!drawn.app.satisfied()) continue;  // the bars of a triangle may be too short to meet
    ++solved;
    EXPECT_EQ(drawn.orientations(), before) << i;
  }
  EXPECT_GT(solved, 200);
}

// A bar shrinks to nothing, and has no direction any more.
TEST(value_continuation, ends_for_a_vanishing_length) {
  application app;
  application::geometry *const joint = app.point({3, 2, 1}), *const end = app.point({4, 4, 0});
  application::dimension* const bar = app.distance(app.fixed(app.point({})), joint, length(joint->at));
  app.distance(joint, end, length(end->at - joint->at));
  app.evaluate();
  // Not zero, but its square is too small for a double and becomes zero.
  bar->value = 1e-300;
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
}

}  // namespace
