/*
 * Changes one distance in a small drawing and checks that the geometry it watches is shifted and
 * not turned. Each scene function draws at a given place and hands back what to watch, which
 * dimension to change and its new value. The test runs them all at the origin and far from it, on
 * a first evaluation and after an earlier one.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "application/application.h"

// A change moves only what it must: what the constraints don't ask to turn keeps its direction.

namespace {

using in_memory::dimension, in_memory::geometry;

const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

struct scene {
  geometry* seen;  // keeps its direction
  dimension* changed;
  double value;  // that it gets
};

scene part_before_a_wall(application& app, const vec& at) {
  geometry *corner = app.point(at + vec{5, 0, 0}), *side = app.plane(at + vec{5, 0, 0}, x);
  app.set({corner, side, app.plane(at + vec{5, 10, 0}, y), app.point(at + vec{25, 10, 10})});
  return {side, app.distance(corner, app.fixed(app.plane(at, x)), 5), 12};
}

scene part_in_a_corner(application& app, const vec& at) {
  geometry *corner = app.point(at + vec{10, 20, 0}), *side = app.plane(at + vec{10, 20, 0}, x);
  app.set({corner, side, app.point(at + vec{10, 50, 0}), app.point(at + vec{40, 20, 30})});
  app.distance(corner, app.fixed(app.plane(at, y)), 20);
  return {side, app.distance(corner, app.fixed(app.plane(at, x)), 10), 15};
}

scene plane_beside_a_point(application& app, const vec& at) {
  geometry* plane = app.plane(at + vec{5, 5, 0}, x);
  return {plane, app.distance(plane, app.fixed(app.point(at)), 5), 6};
}

scene circle_over_a_floor(application& app, const vec& at) {
  geometry* circle = app.circle(at + 2 * z, z, 2);
  app.radius(circle, 2);
  // The distance is measured to the edge, so a tilt could lower it as well as a shift.
  return {circle, app.distance(circle, app.fixed(app.plane(at, z)), 2)->to_boundary(), 0.5};
}

TEST(changed_distance, shifts_without_a_turn) {
  for (const auto draw : {part_before_a_wall, part_in_a_corner, plane_beside_a_point, circle_over_a_floor})
    for (const vec& origin : {vec{}, vec{300, -200, 100}})
      for (const bool is_first : {true, false}) {
        application app;
        const scene drawn = draw(app, origin);
        const vec before = drawn.seen->along;
        if (!is_first) app.evaluate();
        drawn.changed->value = drawn.value;
        // Without an earlier evaluation the new value is met at once; otherwise a solved drawing
        // has to follow the change.
        is_first ? app.evaluate() : (void)app.re_evaluate();
        EXPECT_TRUE(app.satisfied());
        EXPECT_LT(length(drawn.seen->along - before), 1e-9);
      }
}

}  // namespace
