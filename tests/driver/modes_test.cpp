// In relaxation mode all bodies share the motion, in minimum-move mode few move.
#include <gtest/gtest.h>

#include <cmath>

#include "application/application.h"

namespace {

using in_memory::geometry;
const vec x{1, 0, 0};

// Seven loose blocks in a row, and a gap in the middle gets 0.4 wider: 4 go 0.171 and 3 go 0.229.
TEST(relaxation, shares_the_motion_along_a_row) {
  application app;
  std::vector<geometry*> marks;
  std::vector<application::dimension*> gaps;
  geometry* before = nullptr;
  for (int i = 0; i < 7; ++i) {
    auto *left = app.plane({3. * i, 0, 0}, x), *right = app.plane({3. * i + 1, 0, 0}, x);
    marks.push_back(app.point({3. * i, 0.3 * i, 0}));
    app.set({marks[i], left, right});
    if (before) gaps.push_back(app.distance(before, left, 2));
    before = right;
  }
  app.evaluate();
  gaps[3]->value = 2.4;
  app.evaluate(HXL3_EVALUATE_RELAXATION);
  EXPECT_TRUE(app.satisfied());
  for (int i = 0; i < 7; ++i) {
    EXPECT_GT(std::abs(marks[i]->at.x - 3 * i), 0.1) << i;
    EXPECT_LT(std::abs(marks[i]->at.x - 3 * i), 0.3) << i;
  }
}

// A chain between two fixed points, of which one link gets longer.
TEST(relaxation, bends_a_whole_chain) {
  application app;
  std::vector<geometry*> p;
  std::vector<application::dimension*> links;
  const double off[] = {0, 0.7, -0.4, 0.9, -0.8, 0.5, 0};
  for (int i = 0; i < 7; ++i) {
    p.push_back(app.point({3. * i, off[i], 0.5 * off[(i + 2) % 7]}));
    if (i) links.push_back(app.distance(p[i - 1], p[i], length(p[i]->at - p[i - 1]->at)));
  }
  app.fixed(p[0]), app.fixed(p[6]);
  app.evaluate();
  std::vector<vec> before;
  for (auto* each : p) before.push_back(each->at);
  links[3]->value *= 1.2;
  app.evaluate(HXL3_EVALUATE_RELAXATION);
  EXPECT_TRUE(app.satisfied());
  for (int i = 1; i < 6; ++i) EXPECT_GT(length(p[i]->at - before[i]), 1e-3) << i;
}

// A loose chain in zigzag: its middle is moved, and both neighbours follow.
TEST(minimum_move, moves_only_the_neighbours) {
  application app;
  std::vector<geometry*> p;
  for (int i = 0; i < 7; ++i) {
    p.push_back(app.point({2. * i, i % 2 ? 2. : -2., 0.3 * (i % 3)}));
    if (i) app.distance(p[i - 1], p[i], length(p[i]->at - p[i - 1]->at));
  }
  app.evaluate();
  std::vector<vec> before;
  for (auto* each : p) before.push_back(each->at);
  EXPECT_EQ(app.move_and_evaluate(p[3], motion::translation({1, 0.5, 0}), HXL3_MOVE_EVAL_MINIMUM_MOVE),
            HXL3_M_AND_E_SUCCEEDED_EXACTLY);
  EXPECT_TRUE(app.satisfied());
  int count = 0;
  for (int i = 0; i < 7; ++i) count += length(p[i]->at - before[i]) > 1e-6;
  EXPECT_EQ(count, 3);
}

}  // namespace
