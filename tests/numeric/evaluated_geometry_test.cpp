/*
 * Places ellipses, tori, cones and a plane against fixed partners, then evaluates the application
 * and checks where they end. Each case builds its own application, so no result carries over to
 * the next. Some tests ask only whether the constraints hold; others also compare positions,
 * because a solution that drifts or jumps to another side would still satisfy them.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "application/application.h"

// Geometry that is solved by evaluation: ellipses, tori, cones, and what the application evaluates.

namespace {

using geometry = in_memory::geometry;

constexpr vec axis = {0.3, -0.2, 0.9};

// Gives the point at t with its first and second derivatives, written through x and y: -1.5 * y is
// -3 sin t, and x / 1.5 is 2 cos t.
in_memory::curve_point oval(double t) {
  const double x = 3 * std::cos(t), y = 2 * std::sin(t);
  return {{x, y, 0}, {-1.5 * y, x / 1.5, 0}, {-x, -y, 0}};
}

// Holds a function rather than a geometry, since each case needs one made in its own application.
struct kind {
  const char* description;
  geometry* (*make)(application& app);
};

// All start at {4, 5, 6}, which the test of angles relies on when it measures movement.
const kind kinds[] = {
    {"an ellipse",
     [](application& app) {
       return app.ellipse({4, 5, 6}, axis, across(axis), 5, 2);
     }},
    {"a torus",
     [](application& app) {
       return app.torus({4, 5, 6}, axis, 5, 2);
     }},
    {"a cone",
     [](application& app) {
       return app.cone({4, 5, 6}, axis, 3, 0.4);
     }},
};

TEST(evaluated_geometry, looks_as_it_is_aligned) {
  for (const kind& each : kinds)
    for (const HXL3_alignment asked : {HXL3_ALIGNMENT_ALIGN, HXL3_ALIGNMENT_ANTI_ALIGN})
      for (const bool is_concentric : {false, true}) {
        SCOPED_TRACE(each.description);
        application app;
        geometry *line = app.fixed(app.line({1, 2, 3}, {0, 0, 1})), *turned = each.make(app);
        // A torus is tried only with the parallel constraint.
        if (is_concentric && turned->type == HXL3_TORUS) continue;
        (is_concentric ? app.concentric(line, turned) : app.parallel(line, turned))->aligned(asked);
        app.evaluate();
        EXPECT_TRUE(app.satisfied());
      }
}

TEST(evaluated_geometry, turns_to_an_angle_in_its_place) {
  // The last direction runs almost opposite to the axis, about 3.1 radians from it, so small
  // angles need nearly a half turn.
  for (const kind& each : kinds)
    for (const double angle : {0.05, 0.25, 1.0, 2.0, 3.0})
      for (const vec along : {vec{0, 0, 1}, vec{-0.98, 0.003, -0.17}, vec{-0.3, 0.2, -0.8}}) {
        SCOPED_TRACE(testing::Message() << each.description << ", " << angle << ", line along " << along.x);
        application app;
        geometry *line = app.fixed(app.line({1, 2, 3}, along)), *turned = each.make(app);
        app.angle(line, turned, angle);
        app.evaluate();
        EXPECT_TRUE(app.satisfied());
        EXPECT_LT(length(turned->at - vec{4, 5, 6}), 1e-9);
      }
}

// The application doesn't know where a dimension ends on these.
TEST(evaluated_geometry, stays_where_its_dimension_holds) {
  const kind partners[] = {
      {"a point",
       [](application& app) {
         return app.point({-9, -4, -1});
       }},
      {"a line",
       [](application& app) {
         return app.line({-9, -4, -1}, {0.1, 1, 0.3});
       }},
      {"a ball",
       [](application& app) {
         return app.sphere({-9, -4, -1}, 2);
       }},
      {"a torus",
       [](application& app) {
         return app.torus({-9, -4, -1}, {1, 0.5, 0.2}, 4, 1);
       }},
  };
  for (const kind& each : kinds)
    for (const kind& partner : partners)
      for (const double value : {0.0, 1.5}) {
        SCOPED_TRACE(testing::Message()
                     << each.description << " and " << partner.description << ", " << value);
        application app;
        geometry *held = app.fixed(partner.make(app)), *moved = each.make(app);
        // At zero a point still takes a distance, while the other partners take a tangency.
        if (value == 0 && held->type != HXL3_POINT)
          app.tangent(held, moved);
        else
          app.distance(held, moved, value)->to_boundary();
        app.evaluate();
        // The first evaluation may move it anywhere; the second starts from that result and must
        // leave it there.
        const vec at = moved->at;
        app.evaluate();
        EXPECT_LT(length(moved->at - at), 1e-6);
      }
}

TEST(evaluated_geometry, keeps_a_plane_on_its_side) {
  for (const double sense : {1, -1}) {
    application app;
    geometry* sweep = app.fixed(app.sweep(oval, {0, 0, 1}, {0, 2 * std::numbers::pi, true}));
    geometry* plane = app.plane({6, 3, 2}, sense * vec{0.8, 0.3, 0.2});
    app.distance(sweep, plane, 1.5)->to_boundary()->to_parameter(sweep, 0.2);
    for (int i = 0; i < 2; ++i) {
      app.evaluate();
      EXPECT_TRUE(app.satisfied());
      // The oval reaches no further than x = 3 and the plane starts at 6, so this holds for either
      // sense of the normal, after both evaluations.
      EXPECT_GT(plane->at.x, 3) << "it has changed sides";
    }
  }
}

}  // namespace
