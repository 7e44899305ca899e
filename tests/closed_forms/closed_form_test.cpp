// A single body among known geometry: it takes the nearest solution.

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <limits>
#include <numbers>
#include <vector>

#include "application/application.h"
#include "support/solved_by.h"

namespace {

using in_memory::geometry;

const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

// A body drawn so that it meets its constraints. is_held tells whether its status has to be
// well-defined or under-defined afterwards. The body, or the first member of a set, has to be at
// the origin, because the test measures how far from there it ends up.
struct held_body {
  const char* what;
  bool is_held;
  std::function<geometry*(application&)> add;  // where it belongs
};

geometry* fixed_point(application& app, const vec& at) { return app.fixed(app.point(at)); }

// The face keeps the plate level, and the pins stand 20 apart along x. One pin leaves a turn about
// itself, which a second one stops. The face is the first member, so its position is the one
// measured later.
geometry* plate_with_pins(application& app, int count) {
  geometry *face = app.plane({}, z), *plate = app.set({face, app.point(7 * y)});
  app.coincident(face, app.fixed(app.plane({}, z)));
  for (int i = 0; i < count; ++i) {
    geometry* pin = app.line(20.0 * i * x, z);
    app.move_to_set(pin, plate);
    app.coincident(pin, app.fixed(app.line(20.0 * i * x, z)));
  }
  return plate;
}

TEST(closed_form, rotates_and_translates_a_body_to_known_geometry) {
  const held_body cases[] = {
      {"line through points", true,
       [](application& app) {
         geometry* line = app.line({}, x);
         // Two points would do; the third agrees with them and must not upset the solution.
         // Sliding along itself or turning about itself doesn't count as a freedom of a line,
         // hence the expected status.
         for (const double at : {-5.0, 5.0, 30.0}) app.coincident(line, fixed_point(app, at * x));
         return line;
       }},
      {"line in a plane through a point", false,
       [](application& app) {
         geometry* line = app.line({}, x);
         // Within the plane, the line can still turn about (5, 0, 0).
         app.coincident(line, app.fixed(app.plane({}, z)));
         app.coincident(line, fixed_point(app, 5 * x));
         return line;
       }},
      {"roller along a floor", false,
       [](application& app) {
         geometry* roller = app.cylinder({}, x, 2);
         app.radius(roller, 2);
         // With a radius of 2 above a floor at -2, the axis is at height 0. The roller can still
         // move sideways along y.
         app.tangent(roller, app.fixed(app.plane(-2 * z, z)));
         app.parallel(roller, app.fixed(app.line({}, x)));
         return roller;
       }},
      {"point on a line in two planes", false,
       [](application& app) {
         geometry* point = app.point({});
         app.coincident(point, app.fixed(app.line({}, x)));
         // Both planes contain the line, so they add nothing, and the point still slides along x.
         for (const vec& normal : {y, z}) app.coincident(point, app.fixed(app.plane({}, normal)));
         return point;
       }},
      {"plane through points", true,
       [](application& app) {
         geometry* plane = app.plane({}, z);
         for (const vec& at : {vec{-5, 0, 0}, vec{5, 0, 0}, vec{0, 20, 0}})
           app.coincident(plane, fixed_point(app, at));
         return plane;
       }},
      {"plate on one pin", false, [](application& app) { return plate_with_pins(app, 1); }},
      {"plate on two pins", true, [](application& app) { return plate_with_pins(app, 2); }},
      {"plane at distances from points", true,
       [](application& app) {
         geometry* plane = app.plane({}, z);
         // The heights of the points above the plane serve as their distances: 1, 2 and 3.
         for (const vec& at : {vec{-5, 0, 1}, vec{5, 0, 2}, vec{0, 20, 3}})
           app.distance(plane, fixed_point(app, at), at.z);
         return plane;
       }},
      {"line at two angles through a point", true,
       [](application& app) {
         geometry* line = app.line({}, x);
         app.coincident(line, fixed_point(app, {}));
         // The angles are measured from the solution: about 0.785 and 1.107. Together they leave
         // only separate directions, so the line can't turn gradually.
         for (const vec& to : {x + y, x + 2 * z})
           app.angle(line, app.fixed(app.line({}, unit(to))), std::acos(dot(x, unit(to))));
         return line;
       }},
      {"line in a plane past a point", true,
       [](application& app) {
         geometry* line = app.line({}, x);
         app.coincident(line, fixed_point(app, {}));
         app.coincident(line, app.fixed(app.plane({}, z)));
         // Turning the line about the origin changes its distance from (10, 3, 0), so only certain
         // directions give 3, and x is one of them.
         app.distance(line, fixed_point(app, {10, 3, 0}), 3);
         return line;
       }},
      {"ball that touches others", true,
       [](application& app) {
         geometry* ball = app.sphere({}, 2);
         app.radius(ball, 2);
         // The radii 2 and 3 add up to 5, the distance between the centres.
         for (const vec& at : {5 * x, 5 * y, 5 * z}) app.tangent(ball, app.fixed(app.sphere(at, 3)));
         return ball;
       }},
      {"lid at an angle", true,
       [](application& app) {
         geometry *hinge = app.line({}, z), *side = app.plane({}, z), *lid = app.plane({}, y);
         geometry *post = app.fixed(app.line({}, z)), *wall = app.fixed(app.plane({}, unit(x + y)));
         geometry* body = app.set({hinge, side, lid});
         // Hinge and side leave only a turn about z, which the angle of 45 degrees between lid and
         // wall takes away.
         app.concentric(hinge, post);
         app.coincident(side, app.fixed(app.plane({}, z)));
         app.angle(lid, wall, std::acos(dot(y, unit(x + y))));
         return body;
       }},
      {"crank that holds a rod", true,
       [](application& app) {
         geometry *hinge = app.line({}, z), *side = app.plane({}, z), *pin = app.point(5 * x);
         geometry* body = app.set({hinge, side, pin});
         app.concentric(hinge, app.fixed(app.line({}, z)));
         app.coincident(side, app.fixed(app.plane({}, z)));
         // From the pin at (5, 0, 0) to the fixed point it is 5 along x and 12 along y, which
         // makes 13.
         app.distance(pin, fixed_point(app, {10, 12, 0}), 13);
         return body;
       }},
      {"body by a point, a line and a plane", true,
       [](application& app) {
         geometry *first = app.point({}), *second = app.point(5 * x), *third = app.point(7 * y);
         geometry* body = app.set({first, second, third});
         // The point stops the three translations, the line two of the rotations, and the plane
         // the last one.
         app.coincident(first, fixed_point(app, {}));
         app.coincident(second, app.fixed(app.line(5 * x, unit(x + y))));
         app.coincident(third, app.fixed(app.plane(7 * y, unit(y + z))));
         return body;
       }},
      {"mirror image of a line", true,
       [](application& app) {
         geometry *line = app.line({}, x), *mirror = app.fixed(app.plane(2 * y, unit(x + y)));
         // The mirror is the plane x + y = 2, which takes (a, b) to (2 - b, 2 - a). So the x axis
         // becomes the line x = 2, and the origin goes to (2, 2, 0).
         app.symmetric(app.fixed(app.line({2, 2, 0}, -y)), line, mirror);
         return line;
       }},
      {"mirror between points", true,
       [](application& app) {
         geometry* mirror = app.plane({}, z);
         app.symmetric(fixed_point(app, -3 * z), fixed_point(app, 3 * z), mirror);
         return mirror;
       }},
      {"mirror between walls", true,
       [](application& app) {
         geometry *mirror = app.plane({}, z), *wall = app.fixed(app.plane({}, unit(x + z)));
         // Reflection in z = 0 turns the normal (1, 0, 1) into (1, 0, -1), and both walls pass
         // through the origin.
         app.symmetric(wall, app.fixed(app.plane({}, unit(x - z))), mirror);
         return mirror;
       }},
      {"ball that grows between walls", true,
       [](application& app) {
         geometry* ball = app.sphere({}, 1.7);
         // The radius isn't held. The walls at z = 2 and z = -2 turn 1.7 into 2, and the other two
         // then fix the centre at the origin.
         for (const vec& out : {x, y, z, -z}) app.tangent(ball, app.fixed(app.plane(2 * out, out)));
         return ball;
       }},
      {"circle that grows until it goes through points", true,
       [](application& app) {
         geometry* circle = app.circle({}, z, 5.2);
         // Here too the radius is free, and has to go from 5.2 to 5.
         for (const vec& at : {5 * x, 5 * y, -5 * x}) app.coincident(circle, fixed_point(app, at));
         return circle;
       }},
      {"cone that rolls on a table", false,
       [](application& app) {
         geometry* cone = app.cone({}, x, 0, 0.4);
         // The plane contains the direction (cos 0.4, 0, sin 0.4), which lies on a cone about x
         // with a half angle of 0.4. The point is on that cone too: 3 along the axis, and 3 tan
         // 0.4 away from it.
         app.tangent(cone, app.fixed(app.plane({}, {-std::sin(0.4), 0, std::cos(0.4)})));
         app.coincident(cone, fixed_point(app, {3, 3 * std::tan(0.4), 0}));
         return cone;
       }},
      {"circle on a ball, as large as it fits", true,
       [](application& app) {
         geometry* circle = app.circle({}, z, 4.1);
         // The plane cuts the ball 3 above its centre, where a circle has the radius sqrt(25 - 9)
         // = 4. It starts with 4.1.
         app.coincident(circle, app.fixed(app.sphere(-3 * z, 5)));
         app.coincident(circle, app.fixed(app.plane({}, z)));
         return circle;
       }},
      {"circle that touches others", true,
       [](application& app) {
         geometry *circle = app.circle({}, z, 5), *sheet = app.fixed(app.plane({}, z));
         app.radius(circle, 5);
         app.coincident(circle, sheet);
         // One contact is from outside, as 5 + 3 = 8, and the other from inside, as 12 - 5 = 7.
         app.tangent(circle, app.fixed(app.circle(8 * x, z, 3)));
         app.tangent(circle, app.fixed(app.circle(-7 * y, z, 12)));
         return circle;
       }},
  };
  for (const auto& [what, is_held, add] : cases) {
    SCOPED_TRACE(what);
    application app;
    geometry* body = add(app);
    // The translation is about 0.37 long, so the limit of 0.5 below leaves room for bodies that
    // stay displaced in a free direction, but not for a solution farther off.
    const motion off = motion::translation({0.2, -0.3, 0.1}) * motion::rotation({}, unit(x + y + z), 0.02);
    // A set is moved through its members, all by the same motion, so that the body keeps its
    // shape.
    if (body->members.empty()) body->move(off);
    for (geometry* member : body->members) member->move(off);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_EQ(app.status(body), is_held ? HXL3_G_WELL_DEFINED : HXL3_G_UNDER_DEFINED);
    const geometry& first = body->members.empty() ? *body : *body->members.front();
    EXPECT_LT(length(first.at), 0.5);
  }
}

// Each distance is 0.1 off, and the angle by as much.
TEST(closed_form, moves_an_underconstrained_body_as_little_as_possible) {
  struct loose {
    const char* what;
    // The expected motion of the body or its first member: a distance, and an angle in radians.
    double way, turn;
    std::function<geometry*(application&)> add;
  };
  const loose cases[] = {
      {"line beside a ball", 0.1, 0,
       [](application& app) {
         // The top of the ball is at 2, and the line at 2.1. The ball is 5 along x, but the line
         // must not slide along itself towards it, which would make the way longer than 0.1.
         geometry* line = app.line(2.1 * z, x);
         app.tangent(line, app.fixed(app.sphere(5 * x, 2)));
         return line;
       }},
      {"line past another one", 0.1, 0,
       [](application& app) {
         geometry* line = app.line(2.1 * z, x);
         app.distance(line, app.fixed(app.line(5 * x, unit(x + y))), 2);
         return line;
       }},
      {"ball on a pipe and a floor", 0.1, 0,
       [](application& app) {
         geometry* ball = app.sphere({0, 3.1, 1}, 1);
         app.radius(ball, 1);
         // The centres are 3.1 apart at the same height and need 2 + 1 = 3. The ball touches the
         // floor already, so it only has to move along y.
         app.tangent(ball, app.fixed(app.cylinder(z, x, 2)));
         app.tangent(ball, app.fixed(app.plane({}, z)));
         return ball;
       }},
      {"plane at an angle", 0, 0.1,
       [](application& app) {
         geometry* plane = app.plane(7 * y, {0, std::sin(0.4), std::cos(0.4)});
         // The plane leans by 0.4 and needs 0.5. It has to turn about its own point at 7 along y,
         // since a turn about the origin would move that.
         app.angle(plane, app.fixed(app.plane({}, z)), 0.5);
         return plane;
       }},
      {"flap that touches a ball", 0.1, 0,
       [](application& app) {
         geometry *flap = app.plane(3.1 * z, z), *edge = app.point({5, 5, 3.1});
         geometry* body = app.set({flap, edge});
         // The top of the ball is at 1 + 2 = 3, and the flap is at 3.1.
         app.tangent(flap, app.fixed(app.sphere(z, 2)));
         return body;
       }},
  };
  for (const auto& [what, way, turn, add] : cases) {
    SCOPED_TRACE(what);
    application app;
    geometry* body = add(app);
    const geometry& seen = body->members.empty() ? *body : *body->members.front();
    // This has to be a copy, since seen refers to the geometry that evaluate() moves.
    const geometry drawn = seen;
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    EXPECT_NEAR(length(seen.at - drawn.at), way, 1e-6);
    // The tips of two unit vectors are a chord apart, which is slightly less than the angle: about
    // 0.09996 for 0.1.
    EXPECT_NEAR(length(seen.along - drawn.along), 2 * std::sin(turn / 2), 1e-6);
  }
}

// A line becomes perpendicular to another one, and a plane of the same body has an angle. If the line were
// rotated first, only a long rotation about it would lead to that angle.
TEST(closed_form, rotates_an_underconstrained_body_no_farther_than_needed) {
  application app;
  const double lean = 1.608;
  // The beam leans out of the horizontal by about 0.0375, and the face misses its angle to y by
  // about 0.013. So small rotations are enough for both.
  const vec along = unit(0.013 * x + y - 0.0375 * z), side = unit(cross(along, z));
  auto *face = app.plane({}, std::cos(lean) * along + std::sin(lean) * side), *beam = app.line({}, along);
  app.set({app.point(5 * x), face, beam});
  const vec drawn = face->along;
  app.angle(app.fixed(app.plane({}, y)), face, lean);
  app.perpendicular(app.fixed(app.line(z, z)), beam);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(length(face->along - drawn), 0.1);
}

// A point needs a larger distance from the one below it, and can only move sideways: that is a long way.
TEST(closed_form, prefers_a_translation_to_a_rotation) {
  application app;
  geometry *knob = app.point(5 * y), *foot = app.point({2, 1, 9}), *rail = app.line({0, -3, 6}, z);
  app.set({knob, foot, rail});
  // The foot at y = 1 and the rail at y = -3 are in their planes already, and keep the body from
  // being translated along y.
  app.distance(knob, app.fixed(app.point({})), 6);
  app.coincident(foot, app.fixed(app.plane(y, y)));
  app.coincident(rail, app.fixed(app.plane(-3 * y, y)));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  // While the knob stays at a height of 5, a distance of 6 takes a sidestep of sqrt(36 - 25),
  // about 3.32. The next check finds the foot at its old offset from the knob, so the body hasn't
  // turned.
  EXPECT_NEAR(length(knob->at - 5 * y), std::sqrt(11), 1e-3);
  EXPECT_NEAR(length(foot->at - knob->at - vec{2, -4, 9}), 0, 1e-3);
}

// As both are inclined, their tangents are parallel only far off.
TEST(closed_form, rotates_a_circle_a_little_where_a_translation_leads_far) {
  application app;
  const vec drawn{1.9, 0, 0.05};
  // Two circles of radius 1 in one plane would touch with their centres 2 apart. These are about
  // 1.9 apart, and the ring is inclined by some 23 degrees.
  geometry *still = app.fixed(app.circle({}, z, 1)), *ring = app.circle(drawn, unit({0.3, 0.3, 1}), 1);
  app.radius(ring, 1);
  app.tangent(still, ring);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(length(ring->at - drawn), 0.4);
}

// As drawn, both axes meet far off.
TEST(closed_form, makes_nearly_parallel_cylinders_parallel) {
  // From a height of 3.1, the inclined axis comes down to the other one after about 310 for a lean
  // of 0.01, and after about 21 for 0.15. A contact near there would be far from where the roller
  // was drawn.
  for (const double lean : {0.01, 0.1, 0.15})
    for (const bool is_held : {false, true}) {
      application app;
      const vec drawn{1, 3.1, 0.2};
      geometry* roller = app.cylinder(drawn, unit(x - lean * y), 1);
      app.radius(roller, 1);
      app.tangent(roller, app.fixed(app.cylinder({}, x, 2)));
      // Both contacts fit a parallel axis at y = 3, z = 0: it is 1 + 2 = 3 from the x axis, and 1
      // + 1 = 2 from the axis of this cylinder.
      if (is_held) app.tangent(roller, app.fixed(app.cylinder(3 * y + 2 * z, x, 1)));
      app.evaluate();
      EXPECT_TRUE(app.satisfied());
      EXPECT_LT(length(roller->at - drawn), 0.5) << lean << is_held;
    }
}

// They are mirror images of each other, in the plane of both known lines.
TEST(closed_form, takes_the_nearer_of_two_directions_that_two_angles_leave) {
  application app;
  const vec across = std::cos(2) * z + std::sin(2) * x;
  geometry* line = app.line({}, unit(x + y + z));
  app.angle(line, app.fixed(app.line({}, z)), 2);
  app.angle(line, app.fixed(app.line({}, across)), 2.2);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  // Neither known line has a y component, so the two solutions differ only in the sign of y. The
  // line was drawn with a positive one.
  EXPECT_GT(line->along.y, 0);
}

// Two circles have two intersections.
TEST(closed_form, takes_the_nearer_of_two_rotations_about_an_axis) {
  for (int i = 0; i < 40; ++i) {
    application app;
    const motion off = motion::rotation({}, unit({std::sin(i), std::cos(3 * i), 0}), 1.4);
    const vec drawn = off.turn({4 * std::cos(7 * i), 4 * std::sin(7 * i), 0}), post{9, 9, 0};
    geometry *axle = app.line({}, off.turn(z)), *tip = app.line(drawn, off.turn(z)),
             *side = app.plane({}, off.turn(z));
    app.set({axle, tip, side});
    app.concentric(axle, app.fixed(app.line({}, z)));
    app.coincident(side, app.fixed(app.plane({}, z)));
    app.distance(tip, fixed_point(app, post), 12);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    // Measures how little a solution turns the body. It compares the drawn radius, and the
    // direction perpendicular to both radius and axle, with those after the motion. The products
    // are the part of the rotation's trace that differs between both solutions, and the trace
    // grows as the angle shrinks.
    const auto turned = [&](const vec& to) {  // the more the less
      return dot(drawn, to) + dot(cross(off.turn(z), drawn), cross(axle->along, to));
    };
    // The axle and the post are both on the line x = y, so the other intersection is found by
    // exchanging x and y. The margin allows for both being equally near.
    EXPECT_GT(turned(tip->at), turned({tip->at.y, tip->at.x, 0}) - 1e-6) << i;
  }
}

// There are several solutions, and it was drawn rotated far from all of them.
TEST(closed_form, takes_a_platform_on_six_rods_to_the_nearest_solution) {
  for (const int i : {4, 6, 10, 21, 44, 74}) {
    application app;
    // Gives scattered but repeatable numbers between -1 and 1. The angle of the rotation below is
    // therefore between 0 and 2.
    const auto any = [i](double k) { return std::sin(12.9898 * (i + 1) * k); };
    const motion off = motion::translation({any(1), any(2), any(3)}) *
                       motion::rotation(3 * z, unit({any(4), any(5), any(6)}), 1 + any(7));
    geometry *joints[6], *plate = app.set({});
    double there = 0, gone = 0;
    for (int k = 0; k < 6; ++k) {
      const auto around = [](double angle) { return std::cos(angle) * x + std::sin(angle) * y; };
      // Joints come in pairs 0.7 apart, one pair for each third of the circle, as k / 2 is an
      // integer division. The rods of a pair lead to different pairs of feet: joints 0 and 1, at
      // angles 0 and 0.7, have their feet at -0.7 and 2 pi / 3.
      const double third = 2 * std::numbers::pi / 3, beside = k % 2 * 0.7;
      const vec at = 2 * around(k / 2 * third + beside) + 3 * z,
                foot = 4 * around((k + 1) / 2 * third - 0.7 + beside);
      app.move_to_set(joints[k] = app.point(off(at)), plate);
      // The rod lengths belong to the undisturbed pose, so that is one of the solutions. The sum
      // in there is the way back to it.
      app.distance(joints[k], fixed_point(app, foot), length(at - foot));
      there += length(off(at) - at);
    }
    std::vector<vec> drawn;
    for (const geometry* joint : joints) drawn.push_back(joint->at);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    for (int k = 0; k < 6; ++k) gone += length(joints[k]->at - drawn[k]);
    // Another solution will do as well, if its way is less than 1.3 times the one back to the
    // undisturbed pose.
    EXPECT_LT(gone, 1.3 * there) << i;
  }
}

// Three planes may be drawn so that they only fit a mirror image. One is flipped: that without an alignment,
// or the one that needs the least rotation.
TEST(closed_form, flips_the_plane_that_needs_the_least_rotation) {
  const vec axes[] = {x, y, z};
  for (int i = 0; i < 40; ++i) {
    SCOPED_TRACE(i);
    application app;
    const motion off = motion::rotation({}, unit({std::sin(i), std::cos(3 * i), std::sin(5 * i)}), 7 * i);
    geometry* faces[3];
    for (int k = 0; k < 3; ++k) {
      faces[k] = app.plane({1, 2, 3}, off.turn(axes[k]));
      in_memory::dimension* mate = app.coincident(faces[k], app.fixed(app.plane({}, axes[k])));
      // For a remainder below 3, the face with that number is left without an alignment and the
      // others get the same one. For 3, no face has an alignment, and only then is the rotation
      // compared with the least possible one.
      if (i % 4 < 3 && i % 4 != k)
        mate->aligned(i % 8 < 4 ? HXL3_ALIGNMENT_ALIGN : HXL3_ALIGNMENT_ANTI_ALIGN);
    }
    app.set({faces[0], faces[1], faces[2]});
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    if (i % 4 < 3) continue;
    double alike = 0, most = -3;
    for (int k = 0; k < 3; ++k) alike += dot(faces[k]->along, off.turn(axes[k]));
    // A rigid body can reach an even number of flips by rotation, but not one or three. These sums
    // are the traces of the four rotations, 1 + 2 cos of the angle: 3 for none and -1 for half a
    // turn. So the greatest belongs to the least rotation.
    for (const vec& signs : {vec{1, 1, 1}, vec{1, -1, -1}, vec{-1, 1, -1}, vec{-1, -1, 1}})
      most = std::max(most, signs.x * off.turn(x).x + signs.y * off.turn(y).y + signs.z * off.turn(z).z);
    EXPECT_NEAR(alike, most, 1e-6);
  }
}

// Without freedom, it would have to be parallel.
TEST(closed_form, lets_a_line_touch_a_sweep_without_becoming_parallel) {
  application app;
  const auto wave = [](double t) {
    // A curve point holds the position and its first and second derivatives by t, which have to be
    // kept consistent when the shape is changed.
    return in_memory::curve_point{
        {t, 1.5 * std::cos(t), 0}, {1, -1.5 * std::sin(t), 0}, {0, -1.5 * std::cos(t), 0}};
  };
  const vec drawn{5.5, -6.2, -5.3};
  geometry *roof = app.fixed(app.sweep(wave, z, {-3, 3})), *line = app.line(drawn, unit({0.25, -0.45, 0.86}));
  app.tangent(line, roof);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(length(line->at - drawn), 1);
}

// No tangent of its profile is parallel to the plane.
TEST(closed_form, rotates_a_sweep_until_its_end_touches_a_plane) {
  application app;
  const auto bowl = [](double t) {
    return in_memory::curve_point{{t, 0.2 * t * t, 0}, {1, 0.4 * t, 0}, {0, 0.4, 0}};
  };
  // The tangent's x component is 1 everywhere, so only an end can touch this wall. The end at t =
  // 2 is at (2, 0.8, 0), which is 2 away from it.
  geometry *sweep = app.sweep(bowl, z, {-2, 2}), *wall = app.fixed(app.plane(4 * x, x));
  app.tangent(sweep, wall);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  const vec end = sweep->placement(vec{2, 0.8, 0});
  EXPECT_LT(length(end - vec{2, 0.8, 0}), 5);
}

TEST(closed_form, takes_a_sweep_back_to_a_solution_near_by) {
  const auto bow = [](double t) -> in_memory::curve_point {
    return {{t, 0.1 * t * t, 0}, {1, 0.2 * t, 0}, {0, 0.2, 0}};
  };
  // Gives a place beside the profile, along its normal. A cylinder or ball whose radius is that
  // distance touches the sweep from there. The cylinders are on one side and the ball on the
  // other, and the trough fits all three until it is moved.
  const auto beside = [bow](double t, double by) { return bow(t).point + by * unit(cross(z, bow(t).first)); };
  for (const vec& axis : {x, y})
    for (const double side : {-1.0, 1.0}) {
      application app;
      geometry* trough = app.sweep(bow, z, {-6, 6});
      for (const double t : {3.0, 1.0}) app.tangent(trough, app.fixed(app.cylinder(beside(t, 0.5), z, 0.5)));
      app.tangent(trough, app.fixed(app.sphere(beside(2, -0.5), 0.5)));
      trough->move(motion::translation(side * vec{0.09, 0.3, 0}) * motion::rotation({}, axis, 0.3));
      const vec drawn = trough->placement({});
      app.evaluate();
      EXPECT_TRUE(app.satisfied());
      EXPECT_LT(length(trough->placement({}) - drawn), 1);
    }
}

// There, the shortest way isn't perpendicular to the sweep.
TEST(closed_form, puts_a_line_on_a_sweep_from_beyond_its_end) {
  const auto wave = [](double t) {
    return in_memory::curve_point{{t, 2 * std::sin(t), 0}, {1, 2 * std::cos(t), 0}, {0, -2 * std::sin(t), 0}};
  };
  for (const vec& along : {x, y, x + z}) {
    application app;
    // The profile ends at x = 4, where y is 2 sin 4, about -1.5, while the line is drawn through x
    // = 6. Only the contact is checked, not the length of the way.
    app.coincident(app.line(6 * x, along), app.fixed(app.sweep(wave, z, {-4, 4})));
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
  }
}

TEST(closed_form, does_not_slide_a_body_along_its_axis) {
  application app;
  auto *axle = app.line({}, {0, std::sin(0.1), std::cos(0.1)}), *heel = app.point({}),
       *tip = app.point(20 * y);
  app.set({axle, heel, tip});
  app.coincident(axle, app.fixed(app.line({}, z)));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  // If the body turns by 0.1 about the middle between heel and tip, they end up about 1 above and
  // below, with a product near -1. If it turned about the heel, the product would be 0.
  EXPECT_LT(heel->at.z * tip->at.z, -0.1) << "it turns about its centre: one end rises, and the other sinks";
}

// A plane and a cylinder that is nearly parallel to it intersect in a long ellipse.
TEST(closed_form, takes_an_underconstrained_point_to_the_nearest_place) {
  application app;
  // The ellipse extends about 5 / 0.01 = 500 to each side of its centre, so a point that slides
  // along it may get far away. The nearest place is almost straight below, at (0, 5, 0).
  geometry *axis = app.fixed(app.line({}, unit(x + 0.01 * z))), *sheet = app.fixed(app.plane({}, z));
  geometry* point = app.point({0, 5.1, 0.2});
  app.distance(point, axis, 5);
  app.coincident(point, sheet);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(length(point->at - vec{0, 5, 0}), 0.01);
}

TEST(closed_form, moves_a_point_perpendicular_to_a_cylinder) {
  for (int i = 0; i < 100; ++i) {
    application app;
    const vec along = unit({std::sin(i), std::cos(3 * i), std::sin(5 * i)});
    const vec drawn{4 * std::cos(7 * i), 4 * std::sin(2 * i), 4 * std::cos(i)};
    geometry* point = app.point(drawn);
    app.distance(point, app.fixed(app.line({}, along)), 3);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    // The cross product's length is the drawn distance from the axis. The shortest way is its
    // difference from 3, and a slide along or around the cylinder would add to that.
    EXPECT_NEAR(length(point->at - drawn), std::abs(3 - length(cross(drawn, along))), 1e-6) << i;
  }
}

TEST(closed_form, takes_the_nearer_intersection_of_two_cylinders) {
  application app;
  geometry* point = app.point({-2, 0.75, 0});
  app.coincident(point, app.fixed(app.plane({}, z)));
  app.distance(point, app.fixed(app.line(-4 * x, z)), 2);
  app.distance(point, app.fixed(app.line(4 * x, z)), std::sqrt(68));
  app.evaluate();
  // This place is 2 from the first axis and sqrt(64 + 4) from the second. So is (-4, -2, 0), but
  // the point was drawn at a positive y.
  EXPECT_NEAR(length(point->at - vec{-4, 2, 0}), 0, 1e-6);
}

// The position of a curve is its start, far from the point.
TEST(closed_form, leaves_a_point_on_its_curve) {
  application app;
  geometry *wire = app.fixed(app.curve(
               [](double t) {
                 return in_memory::curve_point{{t, t * t, 0}, {1, 2 * t, 0}, {0, 2, 0}};
               },
               {0, 10})),
           *bead = app.point({1, 1, 0}), *face = app.plane(900 * x, z);
  // The curve passes through the bead at t = 1, and the face is parallel already, so nothing has
  // to move. As the face is 900 away, even a slight turn about it would carry the bead off.
  app.set({bead, face});
  app.coincident(bead, wire);
  app.parallel(face, app.fixed(app.plane({}, z)));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(length(bead->at - vec{1, 1, 0}), 1e-6);
}

// The curve has no normal there.
TEST(closed_form, takes_a_point_to_the_nearest_corner_of_a_curve) {
  const auto valley = [](double t) {
    // At the corner itself, this gives the slope of the right side. The curve point can't express
    // the jump, so the interval below lists it under corners.
    return in_memory::curve_point{{t, std::abs(t), 0}, {1, t < 0 ? -1.0 : 1.0, 0}, {}};
  };
  const auto slopes = [](double u, double v) {
    return in_memory::surface_point{{u, std::abs(u), v}, {1, u < 0 ? -1.0 : 1.0, 0}, z, {}, {}, {}};
  };
  const in_memory::interval bent{.low = -5, .high = 5, .corners = {0}};
  application app;
  for (geometry* wall :
       {app.curve(valley, bent), app.sweep(valley, z, bent), app.surface(slopes, bent, {-5, 5})}) {
    SCOPED_TRACE(wall->type);
    // From each of these places, the perpendicular misses both arms. From (1, -3), for example, it
    // meets the line y = x at (-1, -1), but the arm begins at 0, so the corner is nearest.
    for (const vec& from : {vec{0, -3, 0}, vec{1, -3, 0}, vec{-2, -3, 0}}) {
      geometry* point = app.point(from);
      app.coincident(point, app.fixed(wall));
      app.evaluate();
      EXPECT_LT(length(point->at), 1e-7);
    }
  }
  EXPECT_TRUE(app.satisfied());
}

// Circles that are concentric and tangent are one.
TEST(closed_form, gives_coincident_circles_one_radius) {
  application app;
  geometry *first = app.circle({-3, -3, -3}, unit({5, 8, 1}), 2.8), *second = app.circle({0, -3, 1}, z, 1.5),
           *third = app.circle({1, 1, 2}, z, 1.9);
  app.tangent(first, second);
  app.concentric(first, second);
  app.concentric(first, third);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  // The first circle has to stay and pass its place and radius on, instead of all meeting halfway.
  // The third is only concentric, so nothing is expected of its radius.
  EXPECT_LT(length(first->at - vec{-3, -3, -3}), 1e-9);
  EXPECT_LT(length(second->at - first->at), 1e-6);
  EXPECT_NEAR(second->radius, 2.8, 1e-6);
}

// A line passes right over a point, so that no small translation changes their distance much.
TEST(closed_form, does_not_tilt_a_plane_for_a_nearly_dependent_distance) {
  for (const double more : {2e-6, 3e-6}) {
    application app(1e-6);
    auto *face = app.plane({-8, -3, 0}, {0, 0, 1}), *axis = app.line({0, 8, 5}, {0, 1, 0});
    app.set({face, axis});
    app.coincident(face, app.fixed(app.plane({}, {0, 0, 1})));
    // The distance is 5 as drawn, and 2 or 3 tolerances too short. A sidestep of about 0.0045
    // would be needed to gain 2e-6, as 2 * 5 * 2e-6 is its square. The face fits already and must
    // not be tilted to gain it instead.
    app.distance(axis, app.fixed(app.point({})), 5 + more);
    app.evaluate();
    EXPECT_LT(std::hypot(face->along.x, face->along.y), 1e-9) << more;
  }
}

// For tests/why.gdb.
TEST(closed_form, has_its_name_in_the_log) {
  const struct {
    // Has to agree with the name in the solver's log, since was_solved_by() is asked for it after
    // the evaluation.
    const char* name;
    std::function<geometry*(application&)> add;
  } cases[] = {
      {"intersection of loci",
       [](application& app) {
         geometry* point = app.point({});
         for (const vec& normal : {x, y, z}) app.coincident(point, app.fixed(app.plane({}, normal)));
         return point;
       }},
      {"rotation, then translation", [](application& app) { return plate_with_pins(app, 2); }},
      {"iteration of the motion",
       [](application& app) {
         geometry* ring = app.circle({1.9, 0, 0.05}, unit({0.3, 0.3, 1}), 1);
         app.radius(ring, 1);
         app.tangent(ring, app.fixed(app.circle({}, z, 1)));
         return ring;
       }},
  };
  for (const auto& [name, add] : cases) {
    application app;
    add(app)->move(motion::translation({0.01, 0.02, 0.03}));
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << name;
    EXPECT_TRUE(was_solved_by(app, name)) << name;
  }
}

// However long the cone is, its place is corrected by a small rotation.
TEST(closed_form, rotates_a_body_with_a_cone_by_little) {
  application app;
  const vec handle{4.45, -2.8, -2.38}, along = unit({0.53, 0.4, 0.75});
  const motion off = motion::translation({0.5, 0, 0}) * motion::rotation(handle, {-1, 0, 0}, 0.25);
  // Before they are moved by off, both points lie almost exactly on the ring and the cone. So the
  // body could follow them with the same motion, which turns it by 0.25 about the handle.
  geometry *rests_on = app.fixed(app.point(off(vec{-1.09, -2.5, -1.49}))),
           *leans_on = app.fixed(app.point(off(vec{-1.15, 1.95, 3.24}))),
           *ring = app.torus({-2.46, -1.54, -3.28}, unit({0.39, -0.68, -0.63}), 1.95, 0.5),
           *cone = app.cone({-1.88, 2.49, 3.57}, along, 1, 0.5);
  app.set({app.point(handle), ring, cone});
  app.coincident(ring, rests_on);
  app.coincident(cone, leans_on);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_LT(std::acos(dot(cone->along, along)), 0.25);
}

// A translation alone leaves 0.85 tolerances along each axis, which are 1.2 together. So the body has to
// rotate.
TEST(closed_form, takes_points_as_near_to_lines_as_the_tolerance) {
  constexpr double tolerance = 1e-8, off = 1.2 * tolerance;
  application app;
  const vec across = unit(x + y);
  // The points are 2.4 tolerances farther apart across the lines than the lines are, so a
  // translation that helps one harms the other. They also differ by 2 in height, so a tilt of only
  // 1.2e-8 would make up for all of it.
  geometry *first = app.point(-off * across), *second = app.point((5 + off) * across + 2 * z);
  app.set({first, second});
  app.coincident(first, app.fixed(app.line({}, z)));
  app.coincident(second, app.fixed(app.line(5 * across, z)));
  app.evaluate();
  EXPECT_LT(length(cross(first->at, z)), tolerance);
  EXPECT_LT(length(cross(second->at - 5 * across, z)), tolerance);
}

TEST(closed_form, ends_for_a_direction_that_is_no_number) {
  application app;
  geometry* edge = app.line({0, 1, 0.5}, {1, 0.1, 0});
  app.set({edge, app.point({2, 2, 2})});
  app.coincident(edge, app.fixed(app.line({}, x)));
  app.coincident(edge, app.fixed(app.plane({}, z)));
  app.evaluate();
  // Comparisons with a NaN are false, so an iteration that waits for a small error might go on
  // forever. The first evaluation is done with proper numbers; the second has to return, and must
  // not count as satisfied.
  edge->along.x = std::numeric_limits<double>::quiet_NaN();
  app.re_evaluate();
  EXPECT_FALSE(app.satisfied());
}

}  // namespace
