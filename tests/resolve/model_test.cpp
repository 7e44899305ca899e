#include <gtest/gtest.h>

#include "resolve/grown_model.h"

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

TEST(closed_form, returns_to_where_a_model_was_measured) {
  for (unsigned seed = 0; seed < 200; ++seed) {
    SCOPED_TRACE(seed);
    grown_model model(seed);
    model.grow(10);
    model.draw();
    model.disturb(1e-6);
    model.app.evaluate();
    EXPECT_TRUE(model.app.satisfied());
    EXPECT_EQ(model.count_away(), 0);
  }
}

}  // namespace
