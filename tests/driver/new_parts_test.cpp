// New constraints move new parts to an assembly.

#include <gtest/gtest.h>

#include "application/application.h"

namespace {

const vec x{1, 0, 0}, y{0, 1, 0};

// Two parallel rails are fixed. A loose rod has to be 4 off one of them, and its bead 4 off the other one. By
// a translation alone the bead would move by 6. If the rod tilts, 1 is enough.
TEST(new_parts, tilt_rather_than_move_far) {
  application app;
  auto *rail = app.line({0, 4, 1}, x), *upper_rail = app.line({0, 2, 6}, x), *stop = app.point({20, 4, 1});
  app.fixed(app.set({rail, upper_rail}));
  app.coincident(stop, rail);
  auto *rod = app.line({7, -3, 1}, -1 * x), *bead = app.point({4, -1, 6});
  app.set({rod, bead});
  app.evaluate();
  app.distance(rail, rod, 4);
  app.distance(upper_rail, bead, 4);
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(length(bead->at - vec{4, -1, 6}), 1.1);
}

// The value of a distance is a variable. The distance is unsatisfied, since the hinge isn't parallel to the
// wall, and neither of them can move.
TEST(new_parts, are_joined_beside_a_distance_that_no_body_can_satisfy) {
  application app;
  auto *wall = app.fixed(app.plane({}, x)), *hinge = app.fixed(app.line({3, 0, 0}, {1, 0, 1}));
  auto *edge = app.line({3, 5, 0}, y), *rail = app.line({0, 7, 1}, {1, 0.2, 0});
  app.set({hinge, edge});
  app.perpendicular(rail, edge);
  auto* slanting = app.distance(wall, hinge, 2);
  app.value_of(slanting);
  app.evaluate();
  auto* joined = app.coincident(app.point({1, 2, 3}), hinge);
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied(joined));
  EXPECT_FALSE(app.satisfied(slanting));
}

}  // namespace
