/*
 * Checks that a point at distance 5 from three fixed corners is solved completely and stays on the
 * side where it was drawn.
 */
#include <gtest/gtest.h>

#include "application/application.h"

namespace {

TEST(closed_form, places_a_point_where_three_distances_meet) {
  application app;
  auto* p = app.point({3, 3, 3});
  for (const vec& corner : {vec{0, 0, 0}, vec{4, 0, 0}, vec{0, 4, 0}})
    app.distance(p, app.fixed(app.point(corner)), 5);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_EQ(app.status(p), HXL3_G_WELL_DEFINED);
  EXPECT_GT(p->at.z, 0);
}

}  // namespace
