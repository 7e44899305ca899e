/*
 * Solves distances and tangencies to curves, sweeps and surfaces given by evaluator functions, and
 * between cones, tori, ellipses and the like. Most tests fix one geometry, place another near it,
 * evaluate, and compare the result with a position worked out by hand or a gap measured apart from
 * the dimension. The parameter given to a dimension tells where its search begins, and on_side
 * tells which side of a geometry the other has to end on. Several tests evaluate twice, often
 * after adding something unrelated, to see that a solved contact stays where it is.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "application/application.h"
#include "application/measure.h"

// Round geometry at distances from curves and surfaces that are known by evaluation.

namespace {

using std::numbers::pi;
using geometry = in_memory::geometry;
using in_memory::curve_point;
using in_memory::surface_point;

// Two half circles around (1.5, 0) and (-1.5, 0), and the straight sides between them.
curve_point slot(double t) {
  // The whole part of t picks the piece, 0 and 2 being the arcs, and the rest runs through it. At
  // t = 0.5 the point is (2.5, 0), at 1.5 it is (0, 1). The clamp makes t = 4 the end of the last
  // side, (1.5, -1), which is also where t = 0 begins, so the profile closes.
  const int piece = std::clamp(static_cast<int>(t), 0, 3);
  const double end = piece < 2 ? 1 : -1, part = t - piece;
  if (piece % 2 == 1) return {{end * (1.5 - 3 * part), end, 0}, {-3 * end, 0, 0}, {}};
  const vec out = {end * std::cos(pi * (part - 0.5)), end * std::sin(pi * (part - 0.5)), 0};
  // An arc takes half a turn per unit of t, hence the factor pi in the first derivative and its
  // square in the second.
  return {vec{1.5 * end, 0, 0} + out, pi * vec{-out.y, out.x, 0}, -pi * pi * out};
}

TEST(distance_from_evaluated, sends_a_ball_out_of_what_it_cuts) {
  const auto flat = [](double u, double v) {
    return surface_point{{u, v, 0}, {1, 0, 0}, {0, 1, 0}, {}, {}, {}};
  };
  application app;
  for (geometry* cut : {app.plane({}, {0, 0, 1}), app.surface(flat, {-9, 9}, {-9, 9}),
                        app.sweep(in_memory::along_x, {0, 1, 0}, {-9, 9}),
                        app.curve(in_memory::along_x, {-9, 9}), app.line({}, {1, 0, 0})}) {
    geometry* ball = app.sphere({0.3, 0, 0.2}, 1);
    app.radius(ball, 1);
    app.distance(ball, app.fixed(cut), 1.6)->to_boundary()->to_parameter(cut, 0.1);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    // All five contain the x axis, right below the ball. Its centre has to rise to the radius plus
    // the distance, 1 + 1.6 = 2.6, on the side where it started at 0.2.
    EXPECT_NEAR(ball->at.z, 2.6, 1e-8) << cut->type;
  }
}

// The faces of a box have no tangent plane along a cylinder that leans.
TEST(distance_from_evaluated, leads_a_leaning_cylinder_to_a_face) {
  // Each unit of t runs along one side of 6, and the tangent jumps at the corners, which is why 1,
  // 2 and 3 are listed as corners of the sweep along with the start.
  const auto square = [](double t) {
    const vec corners[] = {{3, 3, 0}, {-3, 3, 0}, {-3, -3, 0}, {3, -3, 0}, {3, 3, 0}};
    const int side = std::clamp(static_cast<int>(t), 0, 3);
    const vec along = corners[side + 1] - corners[side];
    return curve_point{corners[side] + (t - side) * along, along, {}};
  };
  application app;
  geometry* box = app.fixed(app.sweep(square, {0, 0, 1}, {0, 4, true, {0, 1, 2, 3}}));
  geometry* cylinder = app.cylinder({0.2, 4.2, 0}, {0, 0.1, 1}, 1);
  app.radius(cylinder, 1);
  // Parameter 0.45 is on the first side, at x = 3 - 0.45 * 6 = 0.3, so the search begins at the
  // face y = 3. With radius 1 the axis ends at y = 4.
  app.tangent(cylinder, box)->to_parameter(box, 0.45);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_NEAR(cylinder->at.y, 4, 1e-8);
}

// It is met at its rim, wherever its centre lies, and stays where that holds.
TEST(distance_from_evaluated, holds_a_circle_between_two_sweeps) {
  const auto oval = [](double x) {
    return [x](double t) {
      // The radius varies between 1.7 and 2.3 with the angle. The derivatives follow from the
      // product rule, where the derivative of out is along and that of along is -out.
      const vec out = {std::cos(t), std::sin(t), 0}, along = {-out.y, out.x, 0};
      const double r = 2 + 0.3 * std::cos(2 * t), dr = -0.6 * std::sin(2 * t), ddr = -1.2 * std::cos(2 * t);
      return curve_point{vec{x, 0, 0} + r * out, dr * out + r * along, (ddr - r) * out + 2 * dr * along};
    };
  };
  application app;
  geometry* left = app.fixed(app.sweep(oval(-4), {0, 0.5, 1}, {0, 2 * pi, true}));
  geometry* right = app.fixed(app.sweep(oval(4), {0, 1, 1.5}, {0, 2 * pi, true}));
  for (const double height : {-6.0, -1.7, 0.0, 2.0, 5.0}) {
    for (const vec& axis : {vec{0.3, 0.1, 1}, vec{-0.7, 1, 1}}) {
      geometry* circle = app.circle({0, -1.6, height}, axis, 1.5);
      app.radius(circle, 1.5);
      app.distance(circle, left, 1)->to_boundary()->to_parameter(left, 0.2);
      app.distance(circle, right, 1)->to_boundary()->to_parameter(right, 3);
      app.evaluate();
      EXPECT_TRUE(app.satisfied()) << height;
      // A second evaluation of a satisfied circle must leave it in place.
      const vec held = circle->at;
      app.evaluate();
      EXPECT_LT(length(circle->at - held), 1e-6) << height;
      // The circle is taken away, so that the next one meets the two sweeps alone.
      app.erase(circle);
    }
  }
}

// Its centre is at a distance from the surface, not on it.
TEST(distance_from_evaluated, places_a_ball_along_a_line) {
  const auto wall = [](double t) { return curve_point{{t, 0, 0}, {1, 0, 0}, {}}; };
  application app;
  geometry* sweep = app.fixed(app.sweep(wall, {0, 0, 1}, {-9, 9}));
  geometry* ball = app.sphere({0, 2.7, 0}, 0.8);
  app.radius(ball, 0.8);
  // This ties the centre to the y axis and leaves the ball only the way along it. The wall is the
  // plane y = 0, so the ball touches it with its centre at 0.8.
  app.distance(ball, app.fixed(app.line({}, {0, 1, 0})), 0)->to_centre();
  app.tangent(ball, sweep)->to_parameter(sweep, 0.1);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_NEAR(ball->at.y, 0.8, 1e-8);
}

TEST(distance_from_evaluated, holds_a_cylinder_that_lies_on_a_plane) {
  const auto ring = [](double t) {
    const vec out = {std::cos(t), std::sin(t), 0};
    return curve_point{3 * out, 3 * vec{-out.y, out.x, 0}, -3 * out};
  };
  application app;
  geometry* curve = app.fixed(app.curve(ring, {0, 2 * pi, true}));
  geometry* cylinder = app.cylinder({0, 6, 1.7}, {1, 0.2, 0.1}, 1);
  app.radius(cylinder, 1);
  // A cylinder on top of this plane has its axis at z = 1.5. The axis must be 1 + 1 = 2 away from
  // the ring at z = 0, so sideways sqrt(4 - 2.25), about 1.32, remain between them.
  app.tangent(cylinder, app.fixed(app.plane({0, 0, 0.5}, {0, 0, 1})));
  app.distance(cylinder, curve, 1)->to_boundary()->to_parameter(curve, 1.5);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

// The contact is looked for from where the last step has left it.
TEST(distance_from_evaluated, follows_a_cam_all_around) {
  // A circle of radius 2 whose centre is 0.5 beside the axis it turns about.
  const auto excentric = [](double t) {
    const vec out = {std::cos(t), std::sin(t), 0};
    return curve_point{vec{0.5, 0, 0} + 2 * out, 2 * vec{-out.y, out.x, 0}, -2 * out};
  };
  application app;
  geometry* cam = app.sweep(excentric, {0, 0, 1}, {0, 2 * pi, true});
  geometry *axle = app.line({}, {0, 0, 1}), *arm = app.line({}, {1, 0, 0});
  // Cam, axle and arm move as one, so the angle asked of the arm turns the cam.
  app.set({cam, axle, arm});
  geometry* hub = app.fixed(app.line({}, {0, 0, 1}));
  app.coincident(axle, hub);
  auto* turn = app.angle(app.fixed(app.line({}, {1, 0, 0})), arm, 0)->about(hub);
  geometry* rider = app.plane({0, 2, 0}, {0, 1, 0});
  app.parallel(rider, app.fixed(app.plane({}, {0, 1, 0})));
  app.tangent(rider, cam)->to_parameter(cam, pi / 2);
  app.evaluate();
  for (double angle = 0.1; angle < 2 * pi; angle += 0.1) {
    turn->value = angle;
    app.re_evaluate();
    // The rider lies on the top of the circle, whose centre is at height 0.5 * sin(angle): at a
    // quarter turn that gives 2.5. The steps of 0.1 are small enough for each contact to be found
    // from the one before.
    EXPECT_NEAR(rider->at.y, 2 + 0.5 * std::sin(angle), 1e-7) << angle;
  }
}

// From the end of a side the arc at its other end is further along the profile than the opposite side is.
TEST(distance_from_evaluated, keeps_a_plane_on_its_side_of_a_slot) {
  application app;
  geometry* sweep = app.fixed(app.sweep(slot, {0, 0, 1}, {0, 4, true, {0, 1, 2, 3}}));
  for (const double tilt : {0.0, 0.02}) {
    const vec normal = unit({tilt, 1, 0});
    geometry* plane = app.plane({0, 1, 0}, normal);
    app.parallel(plane, app.fixed(app.plane({0, 9, 0}, normal)));
    // Parameter 2 is the left end of the upper side, (-1.5, 1).
    app.tangent(plane, sweep)->to_parameter(sweep, 2);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    // A plane that leans by 0.02 touches the right arc, around (1.5, 0), at a height of about 1 +
    // 1.5 * 0.02 = 1.03. Without a tilt the whole upper side touches, at 1.
    EXPECT_NEAR(dot(plane->at, normal), 1 + 1.5 * normal.x, 1e-8);
  }
}

// While a side lies along the line, the next contact is at either end of it.
TEST(distance_from_evaluated, follows_a_cam_with_straight_sides) {
  application app;
  geometry *hub = app.fixed(app.line({}, {0, 0, 1})), *level = app.fixed(app.line({}, {1, 0, 0}));
  geometry* paper = app.fixed(app.plane({}, {0, 0, 1}));
  geometry* cam = app.curve(slot, {0, 4, true, {0, 1, 2, 3}});
  geometry *axle = app.line({}, {0, 0, 1}), *arm = app.line({}, {1, 0, 0}), *centre = app.point({});
  app.set({cam, axle, arm, centre});
  app.coincident(axle, hub);
  // The axle may still slide along the hub. Holding the centre on the paper keeps the cam in the
  // plane that the rider lies in.
  app.coincident(centre, paper);
  auto* turn = app.angle(level, arm, 0)->about(hub);
  geometry* rider = app.line({0, 1, 0}, {1, 0, 0});
  app.coincident(rider, paper);
  app.parallel(rider, level);
  app.tangent(rider, cam)->to_parameter(cam, 1);
  app.evaluate();
  for (double angle = 0.1; angle < 2 * pi; angle += 0.1) {
    turn->value = angle;
    app.re_evaluate();
    // The rider rests on the higher of the two arcs, whose centre is at 1.5 * |sin(angle)|. At a
    // quarter turn the slot stands upright and reaches 2.5.
    EXPECT_NEAR(rider->at.y, 1 + 1.5 * std::abs(std::sin(angle)), 1e-7) << angle;
  }
}

// Beyond the end of a curve that is the nearest place, though the curve doesn't run across the distance
// there.
TEST(distance_from_evaluated, may_end_at_the_end_of_a_curve) {
  const auto arc = [](double t) { return curve_point{{t, t * t / 4, 0}, {1, t / 2, 0}, {0, 0.5, 0}}; };
  const vec at = {3.2, 1.6, 0.2}, up = unit({0.1, -0.1, 1});
  for (const bool is_curve_free : {false, true})
    for (int kind = 0; kind < 6; ++kind) {
      application app;
      geometry* curve = app.curve(arc, {0, 2});
      geometry* const others[] = {
          app.point(at),           app.line(at, up),          app.plane(at, {1, 0.3, 0.1}),
          app.circle(at, up, 0.2), app.cylinder(at, up, 0.1), app.sphere(at, 0.1)};
      geometry* other = others[kind];
      // The last three kinds have a radius, which is held so that the distance can't be met by
      // changing it.
      if (kind >= 3) app.radius(other, other->radius);
      const auto shape = in_memory::shape_of(*other);
      // The distance is measured between the shapes as they stand, less the radius of the other
      // one. The model is therefore solved before it is disturbed.
      double nearest = 9;
      for (const auto& each : in_memory::approaches(shape, in_memory::shape_of(*curve)))
        nearest = std::min(nearest, each.distance - shape.radius);
      app.distance(other, curve, nearest)->to_boundary()->to_parameter(curve, 2);
      // fixed() hands back what it was given, so the comparison tells which of the two was fixed
      // and selects the other.
      geometry* free = app.fixed(is_curve_free ? other : curve) == curve ? other : curve;
      // A push of 1e-6 gives the solver something to do. It must come back to the same end, and
      // not slide to some other place at that distance.
      free->move(motion::translation({1e-6, 1e-6, 0}));
      const geometry before = *free;
      app.evaluate();
      EXPECT_TRUE(app.satisfied()) << kind;
      EXPECT_LT(length(free->at - before.at) + length(free->placement({}) - before.placement({})), 1e-4)
          << kind;
    }
}

// Also beyond an end of the curve, and where it is bent more than the other end is far off. It may run nearer
// somewhere else.
TEST(distance_from_evaluated, ends_where_the_curve_is_nearer_than_beside) {
  const auto arch = [](double t) { return curve_point{{t, t * t, 0}, {1, 2 * t, 0}, {0, 2, 0}}; };
  for (const bool is_curve_free : {false, true})
    for (const vec& start : {vec{0, 0.3, 0}, vec{0.2, 1, 0.1}, vec{-4, -2, -0.3}, vec{5, 3, 1}})
      for (const double asked : {0.5, 2.0, 5.0, 8.0}) {
        application app;
        geometry *curve = app.curve(arch, {-2, 2}), *p = app.point(start);
        app.fixed(is_curve_free ? p : curve);
        auto* d = app.distance(p, curve, asked)->to_parameter(curve, 0.4);
        app.evaluate();
        // Parameters beyond an end are taken to that end, so a step of 0.02 past it finds the same
        // distance again and not a point that the curve doesn't have.
        const auto distance_at = [&](double t) {
          return length(curve->evaluate(std::clamp(t, -2.0, 2.0)).point - p->at);
        };
        const double t = d->end(curve).u;
        // The parameter that the dimension reports has to be a nearest place among its neighbours:
        // the distance there is the one asked for, and 0.02 to either side it isn't less.
        EXPECT_NEAR(distance_at(t), asked, 1e-7) << start.x << ' ' << is_curve_free;
        for (const double beside : {t - 0.02, t + 0.02})
          EXPECT_GE(distance_at(beside), asked - 1e-7) << start.x << ' ' << asked << ' ' << is_curve_free;
      }
}

TEST(distance_from_evaluated, ends_where_a_bowl_is_nearer_than_beside) {
  const auto bowl = [](double u, double v) {
    // The six entries are the point, the derivatives by u and v, and the second ones by uu, uv and
    // vv. The bowl is bent twice as much along u as along v.
    return surface_point{{u, v, u * u + 0.5 * v * v}, {1, 0, 2 * u}, {0, 1, v}, {0, 0, 2}, {}, {0, 0, 1}};
  };
  for (const vec& start : {vec{0.1, 0, 0.3}, vec{0, 0.2, 1}, vec{1, 1, 0}, vec{0.5, -1, 2}})
    for (const double asked : {0.4, 0.8, 2.0}) {
      application app;
      geometry *surface = app.fixed(app.surface(bowl, {-2, 2}, {-2, 2})), *ball = app.sphere(start, 0.1);
      app.radius(ball, 0.1);
      auto* d = app.distance(ball, surface, asked)->to_boundary()->to_parameter(surface, 0.1, 0.1);
      app.evaluate();
      const auto [on, at, side, point, u, v, is_given] = d->end(surface);
      const auto distance_at = [&](double s, double t) {
        return length(surface->evaluate(std::clamp(s, -2.0, 2.0), std::clamp(t, -2.0, 2.0)).point - ball->at);
      };
      // The distance counts from the surface of the ball, while this measures to its centre, so
      // the radius 0.1 is added: 0.4 asked gives 0.5.
      EXPECT_NEAR(distance_at(u, v), asked + 0.1, 1e-7) << start.z;
      // Each step changes one parameter alone, and the nearer of the two places must not be nearer
      // than the one reported.
      for (const double step : {-0.02, 0.02})
        EXPECT_GE(std::min(distance_at(u + step, v), distance_at(u, v + step)), asked + 0.1 - 1e-7)
            << start.z << ' ' << asked;
    }
}

// Which would cross if they went apart the other way.
TEST(distance_from_evaluated, parts_what_touches_or_cuts_a_little) {
  // With bend 1 the curve opens upwards and with -0.5 downwards, so the two touch at the origin
  // with their backs to each other. The twist lifts them out of the plane to opposite sides of it,
  // where it isn't zero.
  const auto arch = [](double bend, double twist) {
    return [=](double t) {
      return curve_point{{t, bend * t * t, twist * t * t * t},
                         {1, 2 * bend * t, 3 * twist * t * t},
                         {0, 2 * bend, 6 * twist * t}};
    };
  };
  for (const auto& [is_sweep, cut] : {std::pair{true, 0.0}, {true, 0.05}, {false, 0.0}})
    for (const double twist : {-0.1, 0.2})
      for (const bool is_curve_fixed : {false, true})
        for (const bool is_curve_first : {false, true}) {
          application app;
          geometry *curve = app.curve(arch(1, twist), {-3, 3}),
                   *vault = is_sweep ? app.sweep(arch(-0.5, 0), {0, 0, 1}, {-3, 3})
                                     : app.curve(arch(-0.5, -0.5 * twist), {-3, 3});
          geometry* free = app.fixed(is_curve_fixed ? curve : vault) == curve ? vault : curve;
          // Whichever is free is pushed by the cut into the other one: the curve downwards, the
          // vault upwards.
          free->move(motion::translation({0, free == curve ? -cut : cut, 0}));
          // Both orders are tried, as the way they part must not depend on which is named first.
          auto* d = is_curve_first ? app.distance(curve, vault, 1) : app.distance(vault, curve, 1);
          d->to_boundary()->to_parameter(curve, 0.1)->to_parameter(vault, -0.1);
          app.evaluate();
          EXPECT_TRUE(app.satisfied()) << is_sweep << ' ' << cut << ' ' << twist;
        }
}

TEST(distance_from_evaluated, stays_at_the_far_side_where_it_is_told_to_end) {
  const auto ring = [](double t) {
    return curve_point{{3 * std::cos(t), 2 * std::sin(t), 0},
                       {-3 * std::sin(t), 2 * std::cos(t), 0},
                       {-3 * std::cos(t), -2 * std::sin(t), 0}};
  };
  application app;
  geometry *curve = app.fixed(app.curve(ring, {0, 2 * pi, true})), *p = app.point({5, 0, 0});
  // At pi the ellipse is at (-3, 0), away from the point. A distance of 9 from there puts the
  // point at x = 6, whereas from the near end, (3, 0), it would be 12.
  app.distance(p, curve, 9)->to_parameter(curve, pi);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_NEAR(p->at.x, 6, 1e-8);
}

// By its symmetry, the distance is stationary there.
TEST(distance_from_evaluated, is_the_least_one_though_it_begins_in_the_middle) {
  for (const auto& [p, q] : {std::pair{-1, -1}, {1, 1}, {1, -1}})
    for (const double height : {-30, -2, 3, 12}) {
      const auto bent = [p, q](double u, double v) {
        // The signs give a dome, a bowl and a saddle. The middle of the dome is bent around z =
        // -25, so seen from -30 it isn't the nearest place: going r sideways changes the squared
        // distance by about r² - 60r²/50 = -0.2r².
        return surface_point{{u, v, (p * u * u + q * v * v) / 50},
                             {1, 0, p * u / 25},
                             {0, 1, q * v / 25},
                             {0, 0, p / 25.0},
                             {},
                             {0, 0, q / 25.0}};
      };
      application app;
      geometry* shape = app.fixed(app.surface(bent, {-20, 20}, {-20, 20}));
      const vec at = {0, 0, height};
      for (geometry* beside : {app.plane(at, {0, 0, 1}), app.line(at, {1, 0, 0}), app.point(at)})
        app.distance(beside, shape, 4)->to_boundary();
      app.evaluate();
      EXPECT_TRUE(app.satisfied()) << p << ' ' << q << ' ' << height;
    }
}

TEST(distance_from_evaluated, may_end_at_the_edge_of_a_surface) {
  const auto arc = [](double t) { return curve_point{{t, t * t / 4, 0}, {1, t / 2, 0}, {0, 0.5, 0}}; };
  const auto patch = [](double u, double v) {
    return surface_point{{u, u * u / 4, v}, {1, u / 2, 0}, {0, 0, 1}, {0, 0.5, 0}, {}, {}};
  };
  for (const bool is_sweep : {true, false})
    for (const double height : {0.5, 2.5}) {  // beside an edge, and beyond a corner of the patch
      application app;
      geometry* surface =
          app.fixed(is_sweep ? app.sweep(arc, {0, 0, 1}, {0, 2}) : app.surface(patch, {0, 2}, {0, 2}));
      // The sweep has no end along z, so its edge is at the height of the point. The patch ends at
      // v = 2, so from 2.5 its corner (2, 1, 2) is the nearest place.
      const vec at = {3.2, 1.6, height}, edge = {2, 1, is_sweep ? height : std::min(height, 2.0)};
      geometry *p = app.point(at + vec{1e-6, 0, 0}), *post = app.fixed(app.point({5, 1, 1}));
      app.distance(p, surface, length(at - edge))->to_boundary()->to_parameter(surface, 2, 1);
      // Both distances are taken from the same place, which therefore solves the model. The point
      // starts 1e-6 beside it and has to return there.
      app.distance(p, post, length(at - post->at));
      app.evaluate();
      EXPECT_TRUE(app.satisfied());
      EXPECT_LT(length(p->at - at), 1e-5);
    }
}

// What is free moves away from the edge, though a place further inside would be far enough, too.
TEST(distance_from_evaluated, grows_at_the_edge_that_it_ends_at) {
  const auto arc = [](double t) { return curve_point{{t, t * t / 4, 0}, {1, t / 2, 0}, {0, 0.5, 0}}; };
  const auto patch = [](double u, double v) {
    return surface_point{{u, u * u / 4, v}, {1, u / 2, 0}, {0, 0, 1}, {0, 0.5, 0}, {}, {}};
  };
  for (const vec& at : {vec{3, 1, 0.5}, vec{3, 2, 3}, vec{-1, 0.5, 1}, vec{-0.5, -2, -1}})
    for (const double value : {1.5, 3.0, 5.0}) {
      application app;
      geometry* const known[] = {app.curve(arc, {0, 2}), app.sweep(arc, {0, 0, 1}, {0, 2}),
                                 app.surface(patch, {0, 2}, {0, 2})};
      for (geometry* g : known) {
        app.fixed(g);
        // Parameter 1 is in the middle of the range from 0 to 2, not at an edge. The way to the
        // edge has to be found from there.
        app.distance(app.point(at), g, value)->to_boundary()->to_parameter(g, 1, 1);
        app.distance(app.sphere(at, 0.5), g, value)->to_boundary()->to_parameter(g, 1, 1);
      }
      app.evaluate();
      EXPECT_TRUE(app.satisfied()) << at.x << ' ' << value;
    }
}

// All of it comes to lie there, wherever it was nearest to the plane before.
TEST(distance_from_evaluated, keeps_an_ellipse_and_a_torus_on_the_side_of_a_plane_that_is_asked_for) {
  for (const double height : {-6.0, -1.0, 1.0, 6.0})
    for (const bool is_first : {true, false}) {
      application app;
      auto* floor = app.fixed(app.plane({0, 0, 0}, {0, 0, 1}));
      // The ellipse leans, so its highest place is 2 * 0.6 = 1.2 above its centre. If it isn't
      // turned, its centre comes to lie at -2 - 1.2 = -3.2, which from -6 means moving up. For the
      // torus the reach is 3 * 0.6 + 1 = 2.8.
      auto* ellipse = app.ellipse({0, 0, height}, {0, 0.6, 0.8}, {1, 0, 0}, 3, 2);
      auto* torus = app.torus({9, 0, height}, {0, 0.6, 0.8}, 3, 1);
      for (auto* g : {ellipse, torus})
        (is_first ? app.distance(g, floor, 2) : app.distance(floor, g, 2))
            ->to_boundary()
            ->on_side(floor, HXL3_HALF_SPACE_NEGATIVE);
      app.evaluate();
      EXPECT_TRUE(app.satisfied()) << height;
    }
}

// The rim slides along its axis to where its lowest place is as high as asked.
TEST(distance_from_evaluated, keeps_all_of_a_rim_on_the_side_that_is_asked_for) {
  for (const double from : {-4.0, 0.0, 1.0}) {
    application app;
    const vec axis{std::sin(0.8), 0, std::cos(0.8)};
    auto* circle = app.circle(from * axis, axis, 2);
    app.radius(circle, 2);
    auto* plane = app.fixed(app.plane({0, 0, 0}, {0, 0, 1}));
    // This leaves the circle only the way along its axis, so its tilt can't change to meet the
    // distance.
    app.concentric(circle, app.fixed(app.line({0, 0, 0}, axis)));
    app.distance(circle, plane, 1)->to_boundary()->on_side(plane, HXL3_HALF_SPACE_POSITIVE);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << from;
    // The lowest place of the rim is 2 * sin(0.8), about 1.43, below the centre. With 1 asked for,
    // the centre is at about 2.43.
    EXPECT_NEAR(circle->at.z, 1 + 2 * std::sin(0.8), 1e-7) << from;
  }
}

// A ball takes a ring in, wherever that is.
TEST(distance_from_evaluated, leads_a_ring_into_a_ball) {
  for (const double from : {0.0, 1.0, 9.0}) {
    application app;
    auto* ball = app.fixed(app.sphere({0, 0, 0}, 5));
    app.radius(ball, 5);
    // From 9 the ring begins wholly outside the ball. To be 0.5 inside of it, no place of the ring
    // may be further than 4.5 from the centre.
    auto* ring = app.ellipse({from, 0.1, 0.3 * from}, {0, 0.6, 0.8}, {1, 0, 0}, 3, 2);
    app.distance(ring, ball, 0.5)->to_boundary()->on_side(ball, HXL3_HALF_SPACE_NEGATIVE);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << from;
  }
}

// As long as it has a way in common with the cone, the two meet somewhere.
TEST(distance_from_evaluated, turns_what_a_cone_runs_through_no_more_than_it_must) {
  const auto arc = [](double t) { return curve_point{{t, t * t, 0}, {1, 2 * t, 0}, {0, 2, 0}}; };
  const double half_angle = pi / 6, leaning = 0.2;
  const vec along{std::sin(leaning), 0, std::cos(leaning)}, normal{std::cos(leaning), 0, std::sin(leaning)};
  application app;
  // A direction that leans less than the cone opens, pi / 6, runs into it at some distance. From
  // 0.2 that leaves about 0.32 to turn. The other cone may instead lie inside, which it can while
  // its axis leans no more than pi / 6 - pi / 8, about 0.13, so it needs to turn by just 0.07.
  const struct {
    geometry* cut;
    double least_turn;
  } cases[] = {
      {app.line({0.5, 0, 0}, along), half_angle - leaning},
      {app.plane({0.5, 0, 0}, normal), half_angle - leaning},
      {app.cylinder({0.5, 0, 0}, along, 1), half_angle - leaning},
      {app.sweep(arc, along, {-1, 1}), half_angle - leaning},
      {app.cone({0.5, 0, 0}, along, 1, pi / 8), leaning + pi / 8 - half_angle}};  // it fits into the other
  for (const auto& [cut, least_turn] : cases) {
    const vec before = cut->along;
    if (cut->type == HXL3_CYLINDER) app.radius(cut, 1);
    app.distance(cut, app.fixed(app.cone({}, {0, 0, 1}, 1, half_angle)), 2)->to_boundary();
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << cut->type;
    // Taken from the sine and the cosine together, the angle is exact for small turns too.
    const double turn = std::atan2(length(cross(before, cut->along)), dot(before, cut->along));
    EXPECT_GE(turn, least_turn) << cut->type;
    // The upper bound shows that it didn't turn further than needed, by more than 0.02.
    EXPECT_LE(turn, least_turn + 0.02) << cut->type;
  }
}

TEST(distance_from_evaluated, ends_outside_of_a_torus_when_that_is_asked_for) {
  // The first start lies in the hole of the ring, the second in its tube, and the third away from
  // it. The hole leaves just enough room for the ball, as 3 - 1 - 0.5 = 1.5 is the gap in its
  // middle.
  for (const vec& at : {vec{0.3, 0.2, 0.4}, vec{3, 1, 0.3}, vec{1, 6, 7}})
    for (const int kind : {0, 1, 2}) {
      application app;
      auto* ring = app.fixed(app.torus({0, 0, 0}, unit({0.1, 0.2, 1}), 3, 1));
      geometry* moved = kind == 0   ? app.ellipse(at, unit({1, 0.3, -0.2}), across({1, 0.3, -0.2}), 2, 1)
                        : kind == 1 ? app.sphere(at, 0.5)
                                    : app.torus(at, {1, 0, 0}, 2, 0.4);
      if (kind == 1) app.radius(moved, 0.5);
      app.distance(moved, ring, 1.5)->to_boundary()->on_side(ring, HXL3_HALF_SPACE_POSITIVE);
      app.evaluate();
      EXPECT_TRUE(app.satisfied()) << kind;
      // The gap is measured between the shapes themselves, independently of what the dimension
      // says of itself.
      EXPECT_NEAR(in_memory::gap(in_memory::shape_of(*ring), in_memory::shape_of(*moved)), 1.5, 1e-6) << kind;
    }
}

// Where it touches it is as near from behind.
TEST(distance_from_evaluated, of_nothing_ends_on_the_asked_side) {
  for (const int kind : {0, 1, 2})
    for (const double from : {3.0, 0.2, -0.2, -3.0})
      for (const HXL3_half_space side : {HXL3_HALF_SPACE_POSITIVE, HXL3_HALF_SPACE_NEGATIVE}) {
        application app;
        const vec at{1, 2, from}, axis{0.6, 0, 0.8};
        auto* floor = app.fixed(app.plane({}, {0, 0, 1}));
        geometry* ring = kind == 0   ? app.circle(at, axis, 0.5)
                         : kind == 1 ? app.ellipse(at, axis, {0, 1, 0}, 2, 0.5)
                                     : app.torus(at, axis, 2, 0.5);
        if (kind == 0) app.radius(ring, 0.5);
        app.distance(floor, ring, 0)->to_boundary()->on_side(floor, side);
        app.evaluate();
        EXPECT_TRUE(app.satisfied()) << kind << ' ' << from;
        // At distance 0 the ring touches the floor from either side. The height of its centre
        // tells on which side it lies.
        EXPECT_EQ(ring->at.z > 0, side == HXL3_HALF_SPACE_POSITIVE) << kind << ' ' << from;
      }
}

TEST(distance_from_evaluated, of_nothing_leaves_all_outside_of_a_torus) {
  for (const int kind : {0, 1, 2})
    for (const double from : {3.0, 0.2, -0.2, -3.0}) {
      application app;
      // The other geometry begins near the tube or within it, at a slant, and has to come out
      // until it touches without a cut.
      const vec at{1, 2, from}, axis{0.6, 0, 0.8};
      auto* tyre = app.fixed(app.torus({}, {0, 0, 1}, 3, 0.5));
      geometry* other = kind == 0   ? app.plane(at, axis)
                        : kind == 1 ? app.cylinder(at, axis, 0.5)
                                    : app.ellipse(at, axis, {0, 1, 0}, 2, 0.5);
      app.distance(tyre, other, 0)->to_boundary()->on_side(tyre, HXL3_HALF_SPACE_POSITIVE);
      app.evaluate();
      EXPECT_TRUE(app.satisfied()) << kind << ' ' << from;
    }
}

TEST(distance_from_evaluated, of_zero_is_told_as_solved_wherever_they_meet) {
  const std::vector<vec> points{{0, 0, 0}, {3, 4, 1}, {6, -4, 2}, {9, 4, -1}, {12, -2, 3}, {9, -6, 1}};
  for (const vec& from : {vec{2, 5, 5}, vec{11, 3, -4}, vec{7, -8, 1}, vec{3, 1, 8}})
    for (const bool is_plane : {false, true}) {
      application app;
      auto* wire = app.fixed(app.spline({.degree = 3, .points = points}));
      auto* other = is_plane ? app.plane(from, {0, 0.6, 0.8}) : app.point(from);
      // No parameter is given. Any place where the wire meets the other one will do, so the status
      // is checked and not a position.
      auto* distance = app.distance(wire, other, 0)->to_boundary();
      app.evaluate();
      EXPECT_EQ(app.status(distance), HXL3_D_SOLVED) << is_plane << ' ' << from.x;
    }
}

curve_point wide_oval(double t) {
  // An ellipse with half axes 3 and 2, with its first and second derivative.
  const double c = std::cos(t), s = std::sin(t);
  return {{3 * c, 2 * s, 0}, {-3 * s, 2 * c, 0}, {-3 * c, -2 * s, 0}};
}

// On that side lies all of the other one: it is a ring, which would cut the surface in between.
TEST(distance_from_evaluated, ends_on_the_asked_side_of_what_is_bent) {
  const auto egg = [](double u, double v) {
    // An ellipsoid with half axes 3, 2 and 2. At v = -pi/2 and pi/2 the cosine of v is 0, and the
    // derivative by u vanishes with it, so the tangents alone give no normal at these poles.
    const double cu = std::cos(u), su = std::sin(u), cv = std::cos(v), sv = std::sin(v);
    return surface_point{{3 * cu * cv, 2 * su * cv, 2 * sv},   {-3 * su * cv, 2 * cu * cv, 0},
                         {-3 * cu * sv, -2 * su * sv, 2 * cv}, {-3 * cu * cv, -2 * su * cv, 0},
                         {3 * su * sv, -2 * cu * sv, 0},       {-3 * cu * cv, -2 * su * cv, -2 * sv}};
  };
  // Each shape comes with a plain formula for its inside, which the test uses in place of the
  // solver's own idea of a side. The cone, for example, has radius 1 at z = 0 and opens by pi / 4,
  // so at height z its radius is 1 + z.
  const struct {
    std::function<geometry*(application&)> make;
    std::function<bool(const vec&)> is_inside;
  } cases[] = {{[](application& app) {
                  return app.torus({}, {0, 0, 1}, 3, 1.5);
                },
                [](const vec& p) { return std::hypot(std::hypot(p.x, p.y) - 3, p.z) < 1.5; }},
               {[](application& app) {
                  return app.cone({}, {0, 0, 1}, 1, pi / 4);
                },
                [](const vec& p) { return std::hypot(p.x, p.y) < 1 + p.z; }},
               {[&](application& app) {
                  return app.sweep(wide_oval, {0, 0, 1}, {0, 2 * pi, true});
                },
                [](const vec& p) { return std::hypot(p.x / 3, p.y / 2) < 1; }},
               {[&](application& app) {
                  return app.surface(egg, {0, 2 * pi, true}, {-pi / 2, pi / 2});
                },
                [](const vec& p) { return std::hypot(p.x / 3, p.y / 2, p.z / 2) < 1; }}};
  int i = 0;
  for (const auto& [make, is_inside] : cases) {
    for (const double value : {0.3, 0.0})
      for (const vec& from : {vec{0.3, 0.2, 0.1}, vec{2.5, 0.4, 0.3}, vec{5, 4, 3}})
        for (const auto side : {HXL3_HALF_SPACE_POSITIVE, HXL3_HALF_SPACE_NEGATIVE}) {
          application app;
          geometry *bent = app.fixed(make(app)),
                   *ring = app.ellipse(from, {0, 0.6, 0.8}, {1, 0, 0}, 0.4, 0.2);
          app.distance(ring, bent, value)->to_boundary()->on_side(bent, side);
          app.evaluate();
          EXPECT_TRUE(app.satisfied()) << i << ' ' << from.x;
          // Walking along the whole ring finds a piece that reaches through the surface, which the
          // centre alone would not show.
          for (double t = 0; t < 2 * pi; t += 0.1) {  // it touches in between
            const vec minor = cross(ring->along, ring->major),
                      place = ring->at + 0.4 * std::cos(t) * ring->major + 0.2 * std::sin(t) * minor;
            EXPECT_EQ(is_inside(place), side == HXL3_HALF_SPACE_NEGATIVE) << i << ' ' << from.x;
          }
        }
    // A plane lies inside of none.
    application app;
    geometry *bent = app.fixed(make(app)), *plane = app.plane({0.3, 0.2, 0.1}, {0, 0.6, 0.8});
    auto* asked = app.distance(plane, bent, 0.3)->to_boundary()->on_side(bent, HXL3_HALF_SPACE_NEGATIVE);
    app.evaluate();
    // A plane has no end, so no position puts all of it inside. The dimension must then not be
    // told as solved.
    EXPECT_NE(app.status(asked), HXL3_D_SOLVED) << i++;
  }
}

TEST(distance_from_evaluated, turns_what_is_endless_along_the_tube_that_it_lies_in) {
  for (const double value : {0.3, 0.0})
    for (const vec& at : {vec{0.3, 0.2, 0}, vec{5, 4, 3}}) {
      application app;
      auto *tube = app.fixed(app.sweep(wide_oval, {0, 0, 1}, {0, 2 * pi, true})),
           *rod = app.cylinder(at, {0.6, 0, 0.8}, 0.5);
      app.radius(rod, 0.5);
      app.distance(rod, tube, value)->to_boundary()->on_side(tube, HXL3_HALF_SPACE_NEGATIVE);
      app.evaluate();
      EXPECT_TRUE(app.satisfied()) << value << ' ' << at.x;
      // The tube is equally wide all along z and the rod has no end, so any lean would lead it
      // through the wall. Only the direction of z is left, either way round.
      EXPECT_NEAR(std::abs(rod->along.z), 1, 1e-9) << value << ' ' << at.x;
      // The second start, (5, 4), is outside of the oval, so the rod has to be brought in as well
      // as turned.
      EXPECT_LT(std::hypot(rod->at.x / 3, rod->at.y / 2), 1) << value << ' ' << at.x;
    }
}

TEST(distance_from_evaluated, turns_a_cone_to_the_asked_side_of_a_plane) {
  // The cone widens without end along its axis. All of it is above the floor only if the axis
  // rises by at least its half angle 0.5, so the first axis can stay, the level one must turn by
  // 0.5, and the last, which points down, by much more.
  for (const vec& axis : {vec{0, 0, 1}, vec{1, 0, 0}, vec{0, 0.6, -0.8}}) {
    application app;
    auto *floor = app.fixed(app.plane({}, {0, 0, 1})), *cone = app.cone({1, 2, 0.5}, axis, 1, 0.5);
    app.distance(floor, cone, 1)->to_boundary()->on_side(floor, HXL3_HALF_SPACE_POSITIVE);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << axis.z;
  }
}

// By no more than the gap, and without a turn.
TEST(tangency, shifts_what_is_apart_until_it_touches) {
  for (const int kind : {0, 1, 2, 3, 4}) {
    application app;
    auto* ring = app.fixed(app.torus({0, 0, 0}, unit({0.1, 0.2, 1}), 3, 1));
    const vec at{1, 2, 6}, along = unit({1, 0.3, -0.2});
    geometry* moved = kind == 0   ? app.ellipse(at, along, across(along), 2, 1)
                      : kind == 1 ? app.cylinder(at, along, 0.7)
                      : kind == 2 ? app.line(at, along)
                      : kind == 3 ? app.torus(at, along, 2, 0.5)
                                  : app.circle(at, along, 2);
    if (kind == 1 || kind == 4) app.radius(moved, moved->radius);
    // This is measured before the tangency is added. It is the shortest way on which the two can
    // meet, so the length of the shift is compared with it.
    const double apart = in_memory::gap(in_memory::shape_of(*ring), in_memory::shape_of(*moved));
    app.tangent(ring, moved);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << kind;
    EXPECT_NEAR(length(moved->at - at), apart, 1e-6) << kind;
    EXPECT_NEAR(length(moved->along - along), 0, 1e-9) << kind;
  }
}

// Where it would cut the other walls next to one of them, it comes up until it touches all.
TEST(tangency, lifts_a_ball_to_its_seat_in_a_cone) {
  const double half = 0.6, radius = 5;
  // A ball of radius 5 touches a cone of half angle 0.6 all around when its centre is 5 /
  // sin(0.6), about 8.86, above the apex.
  const vec seat{0, 0, radius / std::sin(half)};
  // The starts are below the seat, most of them also off the axis, where one wall is nearer than
  // the opposite one. Moving away from that wall alone would not reach the seat.
  for (const vec& off : {vec{0, 0, -0.3}, vec{0.01, 0, -0.01}, vec{0.1, 0, -0.3}, vec{0, 0.001, -2}}) {
    application app;
    geometry* ball = app.sphere(seat + off, radius);
    app.radius(ball, radius);
    app.tangent(app.fixed(app.cone({}, {0, 0, 1}, 0, half)), ball);
    app.evaluate();
    EXPECT_LT(length(ball->at - seat), 1e-6) << off.x << ", " << off.z;
  }
}

// Not where the middles of their tubes meet: there nothing tells a normal.
TEST(tangency, parts_equal_rings_that_run_through_each_other) {
  for (const vec& at : {vec{0.3, 0.1, 0.4}, vec{0.1, 0, 0.1}, vec{0.5, 0.2, 0}}) {
    application app;
    // Tubes of 0.5 touch from outside where their middle circles are 0.5 + 0.5 = 1 apart. Where
    // the circles cross, their distance is 0 and has no direction to push along.
    app.tangent(app.fixed(app.torus({}, {0, 0, 1}, 2, 0.5)), app.torus(at, unit({2, 1, 1}), 2, 0.5));
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
  }
}

// They touch where both run along x, since their planes cross there.
TEST(tangency, shifts_circles_and_ellipses_until_they_touch) {
  application app;
  geometry* held[] = {app.circle({}, {0, 0, 1}, 1), app.ellipse({}, {0, 0, 1}, {1, 0, 0}, 2, 1)};
  for (geometry* still : held)
    for (geometry* moved :
         {app.circle({0.5, 3, 2}, {0, 1, 0}, 1), app.ellipse({0.5, 3, 2}, {0, 1, 0}, {1, 0, 0}, 3, 1)}) {
      // This holds for the circle alone, as the ellipse has radius 3.
      if (moved->radius == 1 && moved->minor_radius == 0) app.radius(moved, 1);
      app.tangent(app.fixed(still), moved);
      for (int i = 0; i < 2; ++i) {
        app.evaluate();
        EXPECT_TRUE(app.satisfied());
        // Both held ones reach y = 1 at (0, 1, 0), where they run along x. The moved ones stand
        // upright and reach 1 below their centre, where they run along x too, so the centre ends
        // at (0, 1, 1).
        EXPECT_LT(length(moved->at - vec{0, 1, 1}), 1e-8);
        EXPECT_LT(length(moved->along - vec{0, 1, 0}), 1e-9);
        // Something unrelated is added after the first round, so that the second has new work to
        // do and still must leave the contact alone.
        app.distance(app.point({50, 50, 50}), still, 5);
      }
    }
}

// What has its nearest place at an end or an apex touches right beside it, and stays there.
TEST(tangency, holds_next_to_an_end) {
  const auto wave = [](double t) {
    return curve_point{{t, std::sin(t), 0}, {1, std::cos(t), 0}, {0, -std::sin(t), 0}};
  };
  application app;
  // At its end the wave has the direction (1, 1), and a ball that touches it there sits square to
  // that, 1 away along (-1, 1). The place straight ahead, (-1, 0), would be near the end but not
  // tangent to it.
  const vec beside_end = unit({-1, 1, 0}), from{-3, 0, 0}, under{5, 0, -7};
  struct {
    geometry *held, *moved;
    vec to;
  } const cases[] = {
      {app.sweep(wave, {0, 0, 1}, {0, 6}), app.sphere(from, 1), beside_end},
      {app.cone({5, 0, 0}, {0, 0, 1}, 1, 0.5), app.line(under, {1, 0, 0}), {5, 0, -1 / std::tan(0.5)}},
  };
  app.radius(cases[0].moved, 1);
  for (const auto& [held, moved, to] : cases) {
    app.tangent(app.fixed(held), moved);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    const vec at = moved->at;
    // The contact is right beside the end and not on it, so the tolerance is wider here than for
    // staying in place below.
    EXPECT_LT(length(at - to), 2e-3);
    app.distance(app.point({50, 50, 50}), app.fixed(app.point({40, 50, 50})), 5);
    app.evaluate();
    EXPECT_LT(length(moved->at - at), 1e-8);
  }
}

// They don't touch at one place and cut each other at the next.
TEST(tangency, leads_out_of_what_is_cut) {
  for (const double from : {0.0, 0.5}) {
    application app;
    auto* ring = app.torus({from, 0.2, 0.1}, unit({0.1, 0.2, 1}), 3, 1);
    auto* wall = app.fixed(app.plane({0, 0, 0}, unit({1, 0, 0.5})));
    app.tangent(ring, wall);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << from;
    // The gap is taken on both sides of the wall and the better one counts. It is 0 if the ring
    // touches from there, while a ring that is cut has something beyond the wall on either side.
    const double gap =
        std::max(in_memory::gap_on_side(in_memory::shape_of(*wall), 1, in_memory::shape_of(*ring)),
                 in_memory::gap_on_side(in_memory::shape_of(*wall), -1, in_memory::shape_of(*ring)));
    EXPECT_NEAR(gap, 0, 1e-6) << from;
  }
}

// Of all pairs that can, without a turn and by the shortest way that leaves them uncut.
TEST(tangency, shifts_cones_sweeps_and_surfaces_out_of_each_other) {
  const auto oval = [](double t) {
    return curve_point{{2 * std::cos(t), std::sin(t), 0},
                       {-2 * std::sin(t), std::cos(t), 0},
                       {-2 * std::cos(t), -std::sin(t), 0}};
  };
  const auto egg = [](double u, double v) {
    const double cu = std::cos(u), su = std::sin(u), cv = std::cos(v), sv = std::sin(v);
    return surface_point{{2 * cu * cv, su * cv, sv},   {-2 * su * cv, cu * cv, 0},
                         {-2 * cu * sv, -su * sv, cv}, {-2 * cu * cv, -su * cv, 0},
                         {2 * su * sv, -cu * sv, 0},   {-2 * cu * cv, -su * cv, -sv}};
  };
  application app;
  auto* held = app.fixed(app.surface(egg, {0, 2 * pi, true}, {-pi / 2, pi / 2}));
  for (geometry* moved :
       {app.sweep(oval, unit({1, 0.2, 0.3}), {0, 2 * pi, true}), app.curve(oval, {0, 2 * pi, true}),
        app.surface(egg, {0, 2 * pi, true}, {-pi / 2, pi / 2}), app.cone({0, 0, 0}, {0, 0, 1}, 1, 0.5)}) {
    moved->move(motion::translation({0.3, 0.2, 1.5}));
    // A turn would show in the placed vector or in the direction, and both are compared after the
    // solving.
    const vec before = moved->placement.turn({1, 2, 3}), along = moved->along;
    app.tangent(moved, held);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << moved->type;
    EXPECT_LT(length(moved->placement.turn({1, 2, 3}) - before) + length(moved->along - along), 1e-9)
        << moved->type;
    const vec at = moved->placement({});
    // Solving the same model again must not shift it further.
    app.evaluate();
    EXPECT_LT(length(moved->placement({}) - at), 1e-9) << moved->type;
  }
}

// The apex comes down on the ruling that it faces: no other contact is as near, and nothing needs to turn.
TEST(tangency, shifts_a_cone_until_its_apex_touches) {
  // A cone of radius 1 at its place has its apex 1 / tan(0.3), about 3.23, behind it. With that
  // offset the lower apex is at the origin, and the upper one at 3 * ruling + away.
  const double half = 0.3, sine = std::sin(half), base = 1 / std::tan(half);
  // The normal has length 1 and is perpendicular to the ruling. Its x is the sine of the half
  // angle, so the upper cone, which points along x, has a ruling parallel to the tangent plane and
  // needs no turn to lie on it.
  const vec normal{sine, std::sqrt(1 - 2 * sine * sine), -sine}, up{0, 0, 1}, ahead{1, 0, 0};
  const vec ruling = std::cos(half) * up + sine * unit(vec{normal.x, normal.y, 0}),
            aside = cross(ruling, normal);
  for (const double off : {0.3, 1.0}) {
    // The apex is lifted 0.5 off the ruling and moved aside, to the side that the upper cone opens
    // to. Taking just this offset back is the expected shift.
    const vec away = 0.5 * normal + (dot(aside, ahead) > 0 ? off : -off) * aside;
    application app;
    auto* cone = app.cone(3 * ruling + away + base * ahead, ahead, 1, half);
    const vec from = cone->at;
    app.tangent(app.fixed(app.cone(base * up, up, 1, half)), cone);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_LT(length(cone->at - (from - away)), 3e-3) << off;
    EXPECT_LT(length(cone->along - ahead), 1e-8);
  }
}

// Also where it touches along all of a ruling, up to its apex.
TEST(tangency, leaves_a_cone_where_it_touches) {
  application app;
  geometry* others[] = {app.plane({0, 0, 0}, {0, 0, 1}), app.cone({0, 0, 0}, {0, 0, 1}, 1, 0.3)};
  const vec directions[] = {{0, 1, 0.5}, {1, 0, 0.2}};
  for (const int i : {0, 1}) {
    geometry* cone = app.cone({1, 2, 3}, unit(directions[i]), 1, 0.3);
    app.tangent(app.fixed(others[i]), cone);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    const vec at = cone->at;
    // A distance far from the contact changes the model, so that the cone is solved again from
    // where it touches.
    app.distance(app.point({50, 50, 50}), others[0], 5);
    app.evaluate();
    EXPECT_LT(length(cone->at - at), 1e-6) << i;
  }
}

// Where they touch, their rulings cross by little.
TEST(tangency, leaves_cones_that_touch_nearly_along_a_line) {
  for (const double angle : {0.03, 0.01}) {
    const double half = 0.5, other_half = 0.7;
    const vec up{0, 0, 1}, ruling{1, 0, 0}, other_ruling{-std::cos(angle), std::sin(angle), 0};
    application app;
    // Both cones are built so that the origin is on their rims of radius 1 and z = 0 is the
    // tangent plane there, one below it and one above. Their rulings in that plane run in nearly
    // opposite directions and differ by the small angle.
    geometry* lower = app.cone(-std::cos(half) * up - std::sin(half) * ruling,
                               std::cos(half) * ruling - std::sin(half) * up, 1, half);
    geometry* upper =
        app.cone(std::cos(other_half) * up - std::sin(other_half) * other_ruling,
                 std::cos(other_half) * other_ruling + std::sin(other_half) * up, 1, other_half);
    const vec at = upper->at;
    app.tangent(app.fixed(lower), upper);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_LT(length(upper->at - at), 1e-7) << angle;
  }
}

// Also in a model that is opened again, which remembers no place.
TEST(tangency, leaves_a_plane_that_lies_along_a_cone) {
  for (const vec& normal : {vec{0, 1, 0}, vec{1, -2, 0.3}, vec{-1, 1, 5}}) {
    vec at{3, 2, -1}, up = unit(normal);
    // The first round finds a place for the plane, and the second builds the model anew with the
    // plane already there. Only then is it required to stay.
    for (const bool is_there : {false, true}) {
      application app;
      auto* plane = app.plane(at, up);
      app.tangent(app.fixed(app.cone({1, 2, 3}, unit({0.2, 0.1, 1}), 1, 0.4)), plane);
      app.evaluate();
      EXPECT_TRUE(app.satisfied());
      EXPECT_TRUE(!is_there || length(plane->at - at) + length(plane->along - up) < 1e-7);
      at = plane->at;
      up = plane->along;
    }
  }
}

// Whichever way it leans a little, and however far off the apex is.
TEST(tangency, turns_a_plane_beside_a_cone_to_it_on_that_side) {
  // With 1e-6 the apex is 5 million below, and the cone is nearly a cylinder of radius 5 around z
  // = 0.
  for (const double half_angle : {0.5, 1e-3, 1e-6})
    for (const double leaning : {0.1, 0.0, -0.1})
      for (const double apart : {0.0, 1.0}) {
        application app;
        auto *cone = app.fixed(app.cone({}, {0, 0, 1}, 5, half_angle)),
             *plane = app.plane({10, 0, 0}, unit({1, 0, leaning}));
        if (apart == 0)
          app.tangent(cone, plane);
        else
          app.distance(cone, plane, apart)->to_boundary();
        app.evaluate();
        EXPECT_TRUE(app.satisfied()) << half_angle;
        // This is where the plane crosses the x axis, whichever point of it the solver reports. A
        // plane along the ruling on that side crosses at 5, and one at a distance further out by
        // that distance over the cosine of the half angle.
        const double beside = dot(plane->at, plane->along) / plane->along.x;
        EXPECT_NEAR(beside, 5 + apart / std::cos(half_angle), 0.2) << half_angle << ' ' << leaning;
      }
}

TEST(tangency, touches_a_ring_without_a_tube) {
  application app;
  // With a tube of 0 the torus is just a circle of radius 5, which has no surface and no normal of
  // its own.
  auto* ring = app.fixed(app.torus({}, {0, 0, 1}, 5, 0));
  geometry *plane = app.plane({0, 0, 7}, unit({0, 0.1, 1})), *ball = app.sphere({8, 0, 1}, 1);
  app.radius(ball, 1);
  app.tangent(ring, plane);
  app.tangent(ring, ball);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  // The ball starts in the plane y = 0 and is nearest to (5, 0, 0), so its centre ends 1 away from
  // that place.
  EXPECT_NEAR(length(ball->at - vec{5, 0, 0}), 1, 1e-7);
}

// Seen from its side, a circle is drawn as one.
TEST(tangency, touches_an_ellipse_without_width) {
  application app;
  // With a minor radius of 0 the ellipse is the stretch of the x axis from -4 to 4. The points
  // above it come straight down, to (1, 0, 0) and to a height of 1.
  auto *flat = app.fixed(app.ellipse({}, {0, 0, 1}, {1, 0, 0}, 4, 0)), *on_it = app.point({1, 2, 0}),
       *beside = app.point({1, 0, 3});
  app.coincident(on_it, flat);
  app.distance(beside, flat, 1);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(length(on_it->at - vec{1, 0, 0}), 1e-5);
  EXPECT_LT(length(beside->at - vec{1, 0, 1}), 1e-5);
}

// Though something else is added.
TEST(tangency, stays_at_the_crest_where_it_holds) {
  const auto wave = [](double t) {
    return curve_point{{t, std::sin(t), 0}, {1, std::cos(t), 0}, {0, -std::sin(t), 0}};
  };
  application app;
  auto* rail = app.fixed(app.sweep(wave, {0, 0, 1}, {0, 12}));
  auto* line = app.line({2, 3, 0}, unit({0.1, 0, 1}));
  app.tangent(line, rail);
  app.evaluate();
  // The sine has its crest at pi/2, near the start at x = 2. A line across the wave can rest on it
  // there, at height 1.
  EXPECT_NEAR(line->at.y, 1, 1e-6);
  // The plane touches the same rail, so it is solved against the same fixed geometry. The line
  // must keep its contact all the same.
  app.tangent(app.plane({5, 3, 1}, unit({0.1, 1, 0.1})), rail);
  app.evaluate();
  EXPECT_NEAR(line->at.y, 1, 1e-6);
}

}  // namespace
