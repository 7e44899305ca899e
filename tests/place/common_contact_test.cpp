/*
 * Puts two round bodies on opposite sides of a fixed line, curve or surface and makes them touch
 * it and each other, so that all three must meet at one place. The bodies are then moved by a
 * changed distance and by dragging, with a check of the contact after each step. A second test
 * does the same for an end point shared by two touching circles.
 */
#include <gtest/gtest.h>

#include <functional>
#include <vector>

#include "application/application.h"

namespace {

using in_memory::geometry;

const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

in_memory::curve_point bent(double t) { return {{t, 0, 0.1 * t * t}, {1, 0, 0.2 * t}, {0, 0, 0.2}}; }
// Position, derivatives by u and v, then the second derivatives. These have to match the position:
// -0.03 v * v gives -0.06 v and then -0.06.
in_memory::surface_point saddle(double u, double v) {
  return {{u, v, 0.05 * u * u - 0.03 * v * v},
          {1, 0, 0.1 * u},
          {0, 1, -0.06 * v},
          {0, 0, 0.1},
          {},
          {0, 0, -0.06}};
}

// One lies above the geometry between them, and the other one below.
TEST(common_contact, of_two_that_touch_each_other_is_exact) {
  const vec below{0, 0, -20};
  // Flat cases use circles in the plane y = 0 and have one tangent to check; the others use
  // spheres and have two.
  const struct {
    const char* what;
    bool is_flat;
    std::function<geometry*(application&)> build;
    std::function<std::vector<vec>(const vec&)> tangents_at;
  } cases[] = {
      {"a line", true, [](auto& app) { return app.line({}, x); }, [](const vec&) { return std::vector{x}; }},
      {"a circle", true, [&](auto& app) { return app.circle(below, y, 20); },
       [&](const vec& at) { return std::vector{unit(cross(y, at - below))}; }},
      {"a curve", true,
       [](auto& app) {
         return app.curve(bent, {-9, 9});
       },
       [](const vec& at) { return std::vector{unit(bent(at.x).first)}; }},
      {"a plane", false, [](auto& app) { return app.plane({}, z); },
       [](const vec&) {
         return std::vector{x, y};
       }},
      {"a surface", false,
       [](auto& app) {
         return app.surface(saddle, {-9, 9}, {-9, 9});
       },
       [](const vec& at) {
         const auto there = saddle(at.x, at.y);
         return std::vector{unit(there.u), unit(there.v)};
       }},
  };
  for (const auto& [what, is_flat, build, tangents_at] : cases) {
    SCOPED_TRACE(what);
    application app;
    geometry *between = app.fixed(build(app)), *paper = app.fixed(app.plane({}, y));
    // Tangency is asked for separately with the geometry between and with the other body; that the
    // contacts coincide follows from no single constraint.
    const auto add = [&](const vec& at, double radius) {
      geometry* round = is_flat ? app.circle(at, y, radius) : app.sphere(at, radius);
      if (is_flat) app.coincident(round, paper);
      app.radius(round, radius);
      app.tangent(round, between);
      return round;
    };
    geometry *upper = add({1, 0, 3.2}, 3), *lower = add({1.3, 0, -2.1}, 2);
    app.tangent(upper, lower);
    if (!is_flat) app.distance(upper, paper, 0.5)->to_centre();
    in_memory::dimension* across = app.distance(upper, app.fixed(app.plane({}, x)), 1)->to_centre();
    const auto expect_one_place = [&] {
      EXPECT_TRUE(app.satisfied());
      const vec way = unit(lower->at - upper->at);
      // The upper radius is 3, so this point is the contact. On a plane, centres 5 apart but
      // tilted by 1e-5 miss their heights by just 2.5e-10, so small errors in the distances would
      // not reveal a tilt; the directions are compared instead.
      for (const vec& tangent : tangents_at(upper->at + 3 * way)) EXPECT_NEAR(dot(way, tangent), 0, 1e-11);
    };
    for (const double value : {1.0, 1.5, 3.0}) {
      across->value = value;
      app.evaluate();
      expect_one_place();
    }
    // Without this distance the pair is free to slide along, as the drags below need.
    app.erase(across);
    for (const double way : {0.5, 1.0, 1.5}) {
      EXPECT_TRUE(app.drag({upper}, motion::translation(way * x)));
      expect_one_place();
    }
  }
}

// Arcs that continue each other at a common end point.
TEST(common_contact, of_a_point_on_two_circles_is_exact) {
  application app;
  geometry *paper = app.fixed(app.plane({}, z)), *floor = app.fixed(app.plane({}, y));
  const auto add = [&](const vec& at, double radius, const vec& along) {
    geometry *circle = app.circle(at, z, radius), *centre = app.point(at);
    for (geometry* each : {circle, centre}) app.coincident(each, paper);
    app.radius(circle, radius);
    app.concentric(centre, circle);
    app.coincident(centre, app.fixed(app.line({}, along)));
    return circle;
  };
  // The centres are about 40 apart, which is 50 - 10, so the narrow circle touches the wide one
  // from inside, close to where the end is drawn.
  geometry *wide = add({0, -30, 0}, 50, y), *narrow = add({-26.4, 0, 0}, 10, x),
           *end = app.point({-33, 7.5, 0});
  for (geometry* each : {paper, wide, narrow}) app.coincident(end, each);
  app.tangent(wide, narrow);
  in_memory::dimension* height = app.distance(end, floor, 7.5);
  for (const double value : {7.5, 7.0, 5.0}) {
    height->value = value;
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    // Both radii to the end must lie on one line.
    EXPECT_LT(length(cross(unit(end->at - wide->at), unit(end->at - narrow->at))), 1e-11);
  }
}

}  // namespace
