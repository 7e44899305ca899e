// The independent check, on which all other tests rely. The solver isn't used.

#include <gtest/gtest.h>

#include <numbers>
#include <utility>

#include "application/application.h"
#include "interface/enumeration_names.h"

namespace {

using std::numbers::pi;

// The point at t, followed by its first and second derivatives.
in_memory::curve_point parabola(double t) { return {{t, t * t, 0}, {1, 2 * t, 0}, {0, 2, 0}}; }

// The point of z = u v, its derivatives by u and v, and then the second ones by uu, uv and vv.
in_memory::surface_point saddle(double u, double v) {
  return {{u, v, u * v}, {1, 0, v}, {0, 1, u}, {}, {0, 0, 1}, {}};
}

// The constraints are true by construction, so one false objection among them is enough to fail
// the test.
TEST(check, accepts_satisfied_constraints) {
  application app;
  auto* origin = app.point({0, 0, 0});
  auto* ground = app.plane({0, 0, 0}, {0, 0, 1});
  auto* post = app.line({1, 0, 0}, {0, 0, 1});
  auto* ball = app.sphere({5, 0, 0}, 2);
  auto* pipe = app.cylinder({0, 3, 1}, {1, 0, 0}, 1);
  auto* ring = app.circle({0, 0, 2}, {0, 0, 1}, 3);

  app.distance(origin, post, 1);
  app.distance(origin, ball, 5);
  // The centre is 5 away and the radius is 2, which leaves 3 on the outside.
  app.distance(origin, ball, 3)->to_boundary()->on_side(ball, HXL3_HALF_SPACE_POSITIVE);
  app.distance(origin, ball, 7)->to_point(ball, {7, 0, 0});  // the opposite side
  // The ball reaches from x = 3 to x = 7, so it extends 1 beyond the wall on the negative side and
  // 3 on the positive one.
  auto* wall = app.plane({4, 0, 0}, {1, 0, 0});
  // it intersects the ball
  app.distance(wall, ball, 1)->to_boundary()->on_side(wall, HXL3_HALF_SPACE_NEGATIVE);
  app.distance(ground, pipe, 1);
  app.distance(post, pipe, 3);
  // The ring has radius 3 at height 2, so its points are at the root of 9 + 4 from the origin.
  app.distance(origin, ring, std::sqrt(13.0))->to_boundary();
  app.distance(post, ring, 2)->to_boundary();
  app.distance(ground, app.plane({4, 4, -2}, {0, 0, -1}), 2)->on_side(ground, HXL3_HALF_SPACE_NEGATIVE);
  app.angle(post, pipe, pi / 2);
  // Without an axis the sign doesn't matter. The next angle has one, and turning from z to x about
  // y is positive.
  app.angle(post, pipe, -pi / 2);
  app.angle(post, pipe, pi / 2)->about(app.line({0, 0, 0}, {0, 1, 0}));
  // A plane is represented by its normal, so the upright post is parallel to the horizontal
  // ground.
  app.parallel(post, ground)->aligned();
  app.perpendicular(ground, pipe);
  app.concentric(ring, app.cylinder({0, 0, 9}, {0, 0, -1}, 1));
  app.concentric(ball, app.point({5, 0, 0}));
  app.coincident(app.point({7, 0, 0}), ball);
  app.coincident(app.line({5, 3, 0}, {1, 0, 0}), pipe);
  // The ring is 4 above the centre of the sphere and has radius 3, which gives the radius 5.
  app.coincident(ring, app.sphere({0, 0, -2}, 5));
  app.coincident(ground, app.plane({8, 1, 0}, {0, 0, -1}));
  app.coincident(ground, app.line({8, 1, 0}, {0, 1, 0}))->aligned();  // neither parallel nor antiparallel
  app.tangent(ground, pipe);
  app.tangent(ball, app.sphere({5, 3, 0}, 1));
  app.tangent(ball, app.sphere({5, 1, 0}, 1));  // from inside
  app.tangent(ring, app.line({3, 7, 2}, {0, 1, 0}));
  app.equal_radius(ring, app.sphere({0, 0, 0}, 3));
  app.radius(ring, 3);
  // The mirror at z = 3 takes the centre from z = 0 to z = 6.
  app.symmetric(ball, app.sphere({5, 0, 6}, 2), app.plane({0, 0, 3}, {0, 0, 1}));
  EXPECT_TRUE(app.satisfied());
}

TEST(check, measures_curves_and_surfaces) {
  application app;
  auto* curve = app.curve(parabola, {-3, 3});
  auto* surface = app.surface(saddle, {-2, 2}, {-2, 2});
  app.distance(curve, app.point({0, -2, 0}), 2);
  app.coincident(app.point({1, 1, 0}), curve);
  // The line is the x axis, which touches the curve at its vertex, far from the point that defines
  // the line.
  app.tangent(curve, app.line({5, 0, 0}, {1, 0, 0}));
  app.tangent(surface, app.plane({0, 0, 0}, {0, 0, 1}));  // which intersects it there
  app.tangent(app.sweep(parabola, {0, 0, 1}, {-3, 3}), app.line({1, 1, 5}, {0, 0, 1}));  // lies in it
  // With radius 1 at z = 0 and 45 degrees, the apex is at z = -1. The plane passes through it and
  // contains the generatrix along (1, 0, 1).
  app.tangent(app.cone({0, 0, 0}, {0, 0, 1}, 1, pi / 4), app.plane({0, 0, -1}, {1, 0, -1}));
  app.coincident(app.point({1.5, -1, -1.5}), surface);
  app.distance(app.point({0, 0, 0.5}), surface, 0.5);
  app.distance(app.sweep(parabola, {0, 0, 1}, {-3, 3}), app.line({0, -1, 5}, {0, 0, 1}), 1);
  // The tube of radius 2 around a circle of radius 3 reaches inwards to 1 and outwards to 5, hence
  // also the distance 9 - 5 = 4 below.
  app.coincident(app.point({0, 1, 0}), app.torus({0, 0, 0}, {0, 0, 1}, 3, 2));
  app.distance(app.point({0, 9, 0}), app.torus({0, 0, 0}, {0, 0, 1}, 3, 2), 4);
  // The radius grows by 1 per unit of height, from 1 to 3 at z = 2.
  app.coincident(app.point({3, 0, 2}), app.cone({0, 0, 0}, {0, 0, 1}, 1, pi / 4));
  app.coincident(app.point({0, 1, 0}), app.ellipse({0, 0, 0}, {0, 0, 1}, {1, 0, 0}, 2, 1));
  EXPECT_TRUE(app.satisfied());
}

TEST(check, measures_zero_between_touching_geometry) {
  application app;
  const auto bowl = [](double u, double v) {
    return in_memory::surface_point{
        {u, v, u * u + v * v / 2}, {1, 0, 2 * u}, {0, 1, v}, {0, 0, 2}, {}, {0, 0, 1}};
  };
  // The normal of the bowl at u = 0.3, v = 0.4, where its height is 0.09 + 0.08 = 0.17. The minor
  // axis of the ellipse points along it with length 1, so the ellipse ends exactly at that point
  // and is tangent there.
  const vec up = unit({-0.6, -0.4, 1}), axis = across(up);
  app.distance(app.surface(bowl, {-2, 1}, {-1, 2}),
               app.ellipse(vec{0.3, 0.4, 0.17} - up, axis, cross(up, axis), 2, 1), 0);
  EXPECT_TRUE(app.satisfied());
}

TEST(check, rejects_unsatisfied_constraints) {
  application app;
  auto* ground = app.plane({0, 0, 0}, {0, 0, 1});
  auto* tilted = app.line({0, 0, 1}, {1, 0, 1e-6});
  auto* ball = app.sphere({0, 0, 5}, 2);
  auto* ring = app.circle({0, 0, 0}, {0, 0, 1}, 3);
  auto* wall = app.plane({0, 0, 4}, {0, 0, 1});  // cuts the ball
  // Several of these miss by little, such as 1e-6 in a length or an angle, which is still more
  // than the tolerances. Others have the right amount on the wrong side, or intersect where they
  // should touch.
  const application::dimension* wrong[] = {
      app.distance(app.point({0, 0, 0}), ball, 5.000001),
      app.distance(app.point({0, 0, 0}), ball, 7)->to_boundary(),  // its far side
      app.distance(ground, tilted, 1),
      app.distance(ground, ball, 5)->on_side(ground, HXL3_HALF_SPACE_NEGATIVE),
      app.distance(app.point({0, 0, 0}), ball, 3)->to_boundary()->on_side(ball, HXL3_HALF_SPACE_NEGATIVE),
      app.distance(wall, ball, 1)->to_boundary()->on_side(wall, HXL3_HALF_SPACE_POSITIVE),
      app.angle(ground, ring, 1e-6),
      app.parallel(ground, tilted),
      app.parallel(ground, ring)->aligned(HXL3_ALIGNMENT_ANTI_ALIGN),
      app.coincident(ring, app.sphere({0, 0, 0}, 3.001)),
      app.tangent(ring, app.line({0, 0, 0}, {1, 0, 0})),  // intersects it
      app.tangent(app.surface(saddle, {-2, 2}, {-2, 2}), app.plane({0, 0, 0.00001}, {0, 0, 1})),
      app.tangent(app.torus({0, 0, 0}, {0, 0, 1}, 3, 1), app.plane({0, 0, 0.5}, {0, 0, 1})),
      app.equal_radius(ring, ball),
      app.radius(ring, 2),
  };
  // Asks for the constraints one by one, since a common verdict would be negative as soon as a
  // single one fails.
  for (const application::dimension* each : wrong) {
    EXPECT_FALSE(app.satisfied(each)) << HXL3_name_of(each->type) << ' ' << each->value;
  }
}

// Along the circle, the distance decreases to the minimum only on a short arc, and by at most 3e-5.
TEST(check, finds_a_narrow_minimum_of_a_distance) {
  application app;
  auto* ring = app.circle({0.539512469564, 4.99112207239, 3.46630000269},
                          {0.784669265843, 0.257055874339, 0.564106745846}, 2.78044007282);
  auto* rod = app.line({-0.961232424653, 7.97030516589, 1.64034740215},
                       {0.635824362718, -0.77129106646, -0.0289390838312});
  // The first value is the minimum itself, the second lies about 1.2e-4 above it and must not be
  // accepted.
  for (const auto& [value, holds] : {std::pair{1.04048312564, true}, {1.0406, false}})
    EXPECT_EQ(bool(app.satisfied(app.distance(ring, rod, value)->to_point(ring, ring->at))), holds);
}

TEST(check, detects_motion_within_a_rigid_set) {
  application app;
  auto* a = app.point({0, 0, 0});
  auto* b = app.line({1, 0, 0}, {0, 1, 0});
  app.set({a, b});
  const motion turn = motion::rotation({3, 1, 0}, {1, 1, 0}, 0.7);
  // Moving one member alone changes its distance to the other. The same motion of the second then
  // restores it, although both are now elsewhere.
  a->move(turn);
  EXPECT_FALSE(app.satisfied());
  b->move(turn);
  EXPECT_TRUE(app.satisfied());
}

}  // namespace
