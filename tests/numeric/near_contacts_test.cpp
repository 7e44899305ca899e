/*
 * The tests state tangencies and other constraints through an application, start the free shapes a
 * little away from where these hold, evaluate once and then ask whether all are satisfied. Walls,
 * cams and given points are wrapped in fixed(), while radii are set or made equal, so that the
 * expected places can be worked out by hand. Where a curve or sweep could be touched in several
 * places, to_parameter() names a parameter for the contact.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "application/application.h"

// Curves and surfaces that nearly touch where they shall, and find together there.

namespace {

using std::numbers::pi;
using geometry = in_memory::geometry;

// Round about its axis, but for two bumps.
in_memory::curve_function cam(const vec& centre, double radius, double bump) {
  return [=](double t) {
    const double r = radius + bump * std::cos(2 * t), dr = -2 * bump * std::sin(2 * t),
                 ddr = -4 * bump * std::cos(2 * t);
    const vec out = {std::cos(t), std::sin(t), 0}, along = {-out.y, out.x, 0};
    // Since out turns into along and along into -out, the second derivative of r * out is (ddr -
    // r) * out + 2 * dr * along.
    return in_memory::curve_point{centre + r * out, dr * out + r * along, (ddr - r) * out + 2 * dr * along};
  };
}

TEST(near_contacts, of_a_circle_and_two_cams) {
  application app;
  geometry* left = app.fixed(app.curve(cam({-4, 0, 0}, 2, 0.3), {0, 2 * pi, true}));
  geometry* right = app.fixed(app.curve(cam({4, 0, 0}, 2.2, 0.2), {0, 2 * pi, true}));
  geometry* circle = app.circle({-0.0828, 2.6309, 0.0751}, {0.0163, 0.0197, 1}, 2.56849);
  app.radius(circle, 2.56849);
  app.coincident(circle, app.fixed(app.plane({}, {0, 0, 1})));
  app.tangent(circle, left)->to_parameter(left, 0.4736);
  app.tangent(right, circle)->to_parameter(right, 2.6452);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(length(circle->at - vec{-0.09, 2.63, 0}), 0.1);
}

// They lean, so their axes pass one another much nearer than their centres.
TEST(near_contacts, of_equal_circles_around_another) {
  application app;
  geometry* paper = app.fixed(app.plane({}, {0, 0, 1}));
  geometry* middle = app.fixed(app.circle({}, {0, 0, 1}, 2));
  std::vector<geometry*> ring;
  for (const vec& out : {vec{1, 0, 0}, vec{0, 1, 0}, vec{-1, 0, 0}, vec{0, -1, 0}}) {
    // The centres start 6.8 - 4.8 = 2 from the middle circle's rim and 6.8 * sqrt(2) = 9.62 apart,
    // where two radii make 9.6.
    ring.push_back(app.circle(6.8 * out, vec{0, 0, 1} - 0.1 * out, 4.8));
    app.coincident(ring.back(), paper);
    app.tangent(ring.back(), middle);
  }
  for (std::size_t i = 0; i < 4; ++i) app.tangent(ring[i], ring[(i + 1) % 4]);
  for (std::size_t i = 0; i < 3; ++i) app.equal_radius(ring[i], ring[i + 1]);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  // Neighbours are 2 * r = sqrt(2) * (2 + r) apart, so r = 2 / (sqrt(2) - 1) = 4.83.
  EXPECT_NEAR(ring[0]->radius, 2 / (std::numbers::sqrt2 - 1), 1e-6);
}

TEST(near_contacts, of_balls_that_just_fit_between_two_walls) {
  application app;
  geometry* last = app.fixed(app.plane({}, {1, 0, 0}));
  double end = 0;
  for (const double radius : {1.0, 0.7, 1.3}) {
    geometry* ball = app.sphere({end + 1.01 * radius, 0.02 * radius, 0.01 * end}, radius);
    app.radius(ball, radius);
    app.tangent(last, ball);
    end += 2 * radius;
    last = ball;
  }
  // The walls are 2 * (1 + 0.7 + 1.3) = 6 apart, which leaves only a straight row of balls.
  app.tangent(last, app.fixed(app.plane({end, 0, 0}, {1, 0, 0})));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

TEST(near_contacts, far_from_the_origin) {
  const vec far = {1e5, 1e5, 1e5};
  application app;
  geometry* sweep = app.fixed(app.sweep(cam(far, 2, 0.2), {0, 0.2, 1}, {0, 2 * pi, true}));
  geometry* ball = app.sphere(far + vec{-2.5, 1.6, 3}, 1);
  app.radius(ball, 1);
  in_memory::dimension* touch = app.tangent(ball, sweep)->to_parameter(sweep, pi - 0.5);
  for (const vec& from : {vec{-4, 0, 6}, vec{-5, 3, 1}})
    app.distance(ball, app.fixed(app.point(far + from)), 3.5);
  app.evaluate();
  EXPECT_EQ(app.status(touch), HXL3_D_SOLVED);
  EXPECT_TRUE(app.satisfied());
}

}  // namespace
