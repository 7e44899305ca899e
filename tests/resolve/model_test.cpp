/*
 * Solves models for which the result is known and checks where the geometry ends up or that the
 * constraints hold. They range from a single point through grown models that are slightly
 * disturbed to relatives that can't be placed one by one.
 */
#include <gtest/gtest.h>

#include "resolve/grown_model.h"

namespace {

// The point has to end at x = 2 and y = 2, with z squared being 25 - 8 = 17. Both signs fulfil the
// distances, and the start at z = 3 picks the positive one.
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
    // Constraints can often be met in several places, so being satisfied doesn't yet show that the
    // model came back.
    EXPECT_EQ(model.count_away(), 0);
  }
}

// None of them has enough constraints of its own.
TEST(closed_form, places_relatives_that_share_their_constraints) {
  using geometry = in_memory::geometry;
  struct known {
    geometry *x_axis, *y_axis, *ground, *near, *far, *above;
  };
  const struct {
    const char* name;
    void (*draw)(application& app, const known& to);
  } cases[] = {
      {"parallel lines",
       [](application& app, const known& to) {
         geometry *a = app.line({1, 2, 3}, {1, 2, 2}), *b = app.line({3, -2, 1}, {1, 2, 2});
         app.parallel(a, b);
         app.angle(a, to.x_axis, 1.2);
         app.angle(b, to.y_axis, 0.9);
         for (geometry* line : {a, b}) app.distance(line, to.near, 3), app.distance(line, to.far, 3);
       }},
      {"points in one place",
       [](application& app, const known& to) {
         // One distance leaves a point on a sphere. As the three are in one place, their distances
         // add up and fix them all.
         geometry *a = app.point({1, 2, 3}), *b = app.point({1, 2, 3}), *c = app.point({1, 2, 3});
         app.coincident(a, b), app.coincident(a, c);
         app.distance(a, to.near, 4), app.distance(b, to.far, 5), app.distance(c, to.above, 3);
       }},
      {"lines in one place",
       [](application& app, const known& to) {
         // A line has four freedoms, and each of these gets one angle and one distance, so it
         // takes both to place them.
         geometry *a = app.line({1, 2, 3}, {1, 2, 2}), *b = app.line({1, 2, 3}, {1, 2, 2});
         app.coincident(a, b);
         app.angle(a, to.x_axis, 1), app.distance(a, to.near, 3);
         app.angle(b, to.y_axis, 1), app.distance(b, to.far, 3);
       }},
      {"a line and its mirror image",
       [](application& app, const known& to) {
         // The y axis lies in the mirror plane, so the angle of b to it is also that of a, which
         // is the fourth constraint that a lacks.
         geometry *a = app.line({1, 2, 3}, {1, 2, 2}), *b = app.line({1, 2, -3}, {1, 2, -2});
         app.symmetric(a, b, to.ground);
         app.angle(a, to.x_axis, 1.2), app.angle(b, to.y_axis, 1);
         app.distance(a, to.near, 3), app.distance(a, to.far, 3);
       }},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    application app;
    const known to{app.fixed(app.line({}, {1, 0, 0})),  app.fixed(app.line({}, {0, 1, 0})),
                   app.fixed(app.plane({}, {0, 0, 1})), app.fixed(app.point({})),
                   app.fixed(app.point({5, 1, 0})),     app.fixed(app.point({0, 4, 1}))};
    each.draw(app, to);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
  }
}

}  // namespace
