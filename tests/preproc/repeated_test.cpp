/*
 * Draws a model in which each constraint is asked for twice and checks that the repeats are found,
 * cost no freedom and still have to hold. The rhombus keeps the two askings in mates[0] and
 * mates[1], filled in the same order, so one index names a constraint and its repeat. The stages
 * of the test build on each other: each changed value is put back to 4 before the next stage, and
 * the erasure comes last.
 */
#include "preproc/repeated.h"

#include <gtest/gtest.h>

#include <vector>

#include "application/application.h"
#include "nodes/dimensions/d_node.h"

namespace {

// A rhombus on paper, where all is asked for twice.
struct rhombus {
  rhombus() {
    auto* paper = app.fixed(app.plane({}, {0, 0, 1}));
    const vec corners[] = {{0, 0, 0}, {4, 0, 0}, {6.1, 3, 0.1}, {2, 3.1, 0}};
    for (const vec& at : corners) points.push_back(app.point(at));
    app.fixed(points[0]);
    app.fixed(points[1]);
    for (int again : {0, 1}) {
      for (int i : {2, 3}) mates[again].push_back(app.coincident(points[i], paper));
      // The index wraps, so 3 is joined to 0. The side from 0 to 1 is left out, as both ends are
      // fixed, 4 apart.
      for (int i : {1, 2, 3}) mates[again].push_back(app.distance(points[i], points[(i + 1) % 4], 4));
    }
  }

  application app;
  std::vector<in_memory::geometry*> points;
  std::vector<in_memory::dimension*> mates[2];
};

TEST(repeated, constraints_take_no_freedom_and_are_still_judged) {
  rhombus drawn;
  application& app = drawn.app;
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  // In the plane the two loose corners have four freedoms and the three sides take three, so one
  // is left. Counting the repeats as well would use it up.
  for (int i : {2, 3}) EXPECT_EQ(app.status(drawn.points[i]), HXL3_G_UNDER_DEFINED);

  std::vector<HXL3_v_node*> all;
  for (const auto& some : drawn.mates)
    for (in_memory::dimension* each : some) all.push_back(app.node(each));
  const auto repeated = HXL3_find_repeated(all);
  for (int again : {0, 1})
    for (in_memory::dimension* each : drawn.mates[again])
      EXPECT_EQ(repeated.contains(app.node(each)), again == 1);

  // With another value, it contradicts the first one, whichever that is.
  for (int changed : {0, 1}) {
    in_memory::dimension *one = drawn.mates[changed].back(), *other = drawn.mates[1 - changed].back();
    one->value = 4.5;
    app.evaluate();
    EXPECT_FALSE(app.satisfied(one) && app.satisfied(other));
    for (auto* each : {one, other}) EXPECT_EQ(app.status(each), HXL3_D_OVER_DEFINED);
    one->value = 4;
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
  }

  // What is left still asks for it.
  app.erase(drawn.mates[0].back());
  drawn.mates[1].back()->value = 4.5;
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

}  // namespace
