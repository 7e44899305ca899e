/*
 * Checks how a constraint solver positions rigid bodies whose geometry is more than a point, line
 * or plane: axis systems, spheres, circles, cylinders and cones. A test builds a host, gives
 * bodies geometry at drawn positions, mostly fixes one body as the ground, adds constraints and
 * calls solve(), which moves the free bodies. Results are read back from the host's own objects
 * (at, along, n_moves) and from the list of reported constraints. Many drawings are deliberately
 * wrong or ambiguous, because a contact often has several solutions and the choice between them is
 * what is tested. Each case builds a fresh host, so no model state passes from one case to the
 * next.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "host/host.h"

namespace {

// Most cones below have the half angle pi / 6, which gives easy numbers: a coaxial circle of
// radius r lies on the cone at r / tan(30°) = r * sqrt(3) from the apex, and an inscribed sphere
// has its centre at r / sin(30°) = 2 r.
constexpr double pi = std::numbers::pi;

TEST(composites, axis_systems_coincide) {
  host cad;
  object *table = cad.body(), *box = cad.body();
  object* there = cad.axis_system(table, {1, 2, 3}, {0, 1, 0}, {0, 0, 1});
  object* here = cad.axis_system(box, {7, 0, -4}, {1, 2, 0}, {2, -1, 0});
  object* corner = cad.point(box, {8, 0, -4});
  cad.fix(table);
  cad.join(ZYR_COINCIDENCE, here, there);
  EXPECT_TRUE(cad.solve());
  // One motion must carry the whole body, with turn and shift combined. The corner was drawn 1
  // away from the origin of its axis system, (8, 0, -4) against (7, 0, -4), and a rigid motion
  // keeps that distance.
  EXPECT_EQ(corner->n_moves, 1);
  EXPECT_NEAR(length(corner->at - here->at), 1, 1e-9);
}

// A tilt of 3.0 radians is about 172 degrees, so the second cone is drawn almost opposite to the
// first. It still has to turn all the way round instead of settling for the nearer, reversed
// direction.
TEST(composites, are_aligned_when_they_coincide) {
  for (const double tilt : {0.5, 2.0, 3.0}) {
    host cad;
    object *const ground = cad.body(), *const body = cad.body();
    const vec there{std::cos(tilt), std::sin(tilt), 0}, across{-there.y, there.x, 0};
    object* const cone = cad.cone(ground, {}, {1, 0, 0}, 0.4);
    object* const hat = cad.cone(body, {3, 4, 5}, there, 0.4);
    cad.fix(ground);
    cad.join(ZYR_COINCIDENCE, cone, hat);
    // The same tilt is tried with axis systems on a third body. The vector across is there after a
    // quarter turn about z, so both axes are matched with those of the ground.
    cad.join(ZYR_COINCIDENCE, cad.axis_system(cad.body(), {7, 8, 9}, there, across),
             cad.axis_system(ground, {}, {1, 0, 0}, {0, 1, 0}));
    EXPECT_TRUE(cad.solve()) << tilt;  // the check includes the directions
    // Near 1 the cosine changes slowly: 1e-6 below it still allows an angle of about 0.0014
    // radians.
    EXPECT_NEAR(dot(cone->along, hat->along), 1, 1e-6) << tilt;
  }
}

TEST(composites, a_circle_lies_on_a_sphere) {
  host cad;
  object *ground = cad.body(), *ring = cad.body();
  object* ball = cad.sphere(ground, {0, 0, 0}, 5);
  object* edge = cad.circle(ring, {1, 2, 9}, {0.2, 0, 1}, 3);
  cad.fix(ground);
  // A circle of radius 3 fits on a sphere of radius 5 only with its centre sqrt(25 - 9) = 4 away
  // from the centre of the ball, along the axis of the circle. The ring is drawn tilted and much
  // farther away.
  cad.join(ZYR_COINCIDENCE, edge, ball);
  EXPECT_TRUE(cad.solve());
}

TEST(composites, touch_a_sphere_that_an_inner_solve_has_moved) {
  constexpr auto with_ring = [](host& cad, object* ground, object* ball) {
    cad.join(ZYR_COINCIDENCE, cad.circle(ground, {0, 0, 0}, {0, 0, 1}, 3), ball);
  };
  constexpr auto with_cone = [](host& cad, object* ground, object* ball) {
    cad.join(ZYR_TANGENCY, cad.cone(ground, {0, 0, 0}, {0, 0, 1}, 0.5), ball);
  };
  constexpr auto with_ball = [](host& cad, object* ground, object* ball) {
    constraint* gap = cad.distance(cad.sphere(ground, {0, 0, 0}, 4), ball, 2);
    gap->orientation = ZYR_ORIENTATION_ANTI_ALIGNED;
  };
  // The unary plus turns each captureless lambda into a plain function pointer. Without it the
  // three lambdas would have three different types, and the braced list could not be deduced.
  for (void (*const join)(host&, object*, object*) : {+with_ring, +with_cone, +with_ball}) {
    host cad;
    object *ground = cad.body(), *lamp = cad.body(), *foot = cad.body(lamp), *bulb = cad.body(lamp);
    object* ball = cad.sphere(bulb, {1, 2, 9}, 5);
    cad.fix(ground);
    // This constraint lies entirely within the lamp, whose parts are the foot and the bulb, while
    // the contact with the ground reaches from outside into the bulb. The two points are drawn
    // apart, so the parts must move relative to each other, and the contact must then use the
    // ball's new position and not the drawn one.
    cad.coincide(cad.point(foot, {3, 0, 0}), cad.point(bulb, {6, 2, 9}));
    join(cad, ground, ball);
    EXPECT_TRUE(cad.solve());
  }
}

// Also after the host has moved them closer to the opposite contact.
TEST(composites, keep_the_contact_of_the_drawing) {
  constexpr vec z{0, 0, 1};
  // The radii are 30 and 10, so the axes or centres are 30 + 10 = 40 apart in outside contact and
  // 30 - 10 = 20 apart in inside contact. The drawing is off by 1, at 41 or 21, which makes the
  // intended contact clear.
  for (const double gap : {40, 20}) {  // 40: from outside; 20: one within the other
    for (const bool is_ball : {false, true}) {
      SCOPED_TRACE(gap);
      host cad;
      object *const ground = cad.body(), *const body = cad.body();
      object* const large =
          is_ball ? cad.sphere(body, {gap + 1, 0, 0}, 30) : cad.cylinder(body, {gap + 1, 0, 0}, z, 30);
      cad.fix(ground);
      cad.constrain(ZYR_CODE_TANGENCY, large,
                    is_ball ? cad.sphere(ground, {}, 10) : cad.cylinder(ground, {}, z, 10));
      // The first round solves the drawing as it is. The second first puts the large element at 60
      // - gap, exactly where the opposite contact would hold: 20 for a gap of 40, and 40 for a gap
      // of 20. The solve must still return it to gap.
      for (const double moved_to : {0., 60 - gap}) {
        if (moved_to > 0) {
          // The shift is relative, so the current x is subtracted from the target. It stands in
          // the last column of the matrix.
          double there[4][4] = {{1, 0, 0, moved_to - large->at.x}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
          // The engine's element and the host's body get the same shift. If only one of them were
          // moved, the two would disagree about where the body is.
          body->element->move_opt(there);
          body->move(motion::translation({there[0][3], 0, 0}));
        }
        EXPECT_TRUE(cad.solve());
        EXPECT_NEAR(large->at.x, gap, 1e-6);
      }
    }
  }
}

// The axes are skew, and their closest points are far from where the roller was drawn.
TEST(composites, accept_a_redundant_contact) {
  // The drawn axes pass about 0.8 from each other, whereas an outside contact needs 3 + 1 = 4.
  // Their closest points lie about 6.7 along the roller from its drawn origin.
  host cad;
  object *const ground = cad.body(), *const body = cad.body(),
                *const post = cad.cylinder(ground, {}, {0, 1, 0}, 3),
                *const roller = cad.cylinder(body, {-2.8, -1.5, -0.6}, {-0.4, 0.9, 0.03}, 1);
  cad.fix(ground);
  cad.constrain(ZYR_CODE_TANGENCY, post, roller);
  EXPECT_TRUE(cad.solve());
  // The same contact is added again. It is already satisfied, so it must neither be rejected nor
  // cause another motion, and the roller's count stays at one.
  cad.constrain(ZYR_CODE_TANGENCY, post, roller);
  EXPECT_TRUE(cad.solve());
  EXPECT_EQ(roller->n_moves, 1);
}

// Two rollers next to two posts on the ground, drawn so close that the posts seem to be inside.
TEST(composites, reverse_a_contact_that_conflicts_with_other_constraints) {
  constexpr vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
  for (const bool is_specified : {false, true}) {
    SCOPED_TRACE(is_specified);
    host cad;
    object *const ground = cad.body(), *const body = cad.body();
    cad.fix(ground);
    // Inside contact needs 4 - 1 = 3 between the axes and outside contact 1 + 4 = 5. The rollers
    // are drawn at 3.5, so the inside contact is the nearer one.
    for (const double along : {0., 20.}) {
      constraint* const touch = cad.constrain(ZYR_CODE_TANGENCY, cad.cylinder(ground, {0, along, 0}, z, 1),
                                              cad.cylinder(body, {3.5, along, 0}, z, 4));
      // With a set orientation the solver may not change the contact to the outside one, so the
      // conflict has to be reported.
      if (is_specified) touch->dimension->set_orientation(ZYR_ORIENTATION_ALIGNED);
    }
    // This moves the body from x = 3.5 to x = 5, where only the outside contact can hold. Both
    // contacts therefore have to be reversed together.
    cad.coincide(cad.plane(ground, {5, 0, 0}, x), cad.plane(body, {3.5, 0, 0}, x));
    cad.coincide(cad.plane(ground, {}, y), cad.plane(body, {}, y));
    constraint* const height = cad.distance(cad.plane(body, {}, z), cad.plane(cad.body(), 5 * z, z), 5);
    // The height concerns only a third body. Solving again for 6 must lead to the same outcome for
    // the contacts as the first solve.
    for (const double value : {5., 6.}) {  // an unrelated change
      // The inner assignment keeps the host's value equal to the one that the engine is given.
      height->dimension->value(height->value = value);
      cad.solve();
      EXPECT_EQ(cad.reported.empty(), !is_specified) << value;
    }
  }
}

// The parts of a ball bearing were dropped outside of it, and are mated in one solve. The balls fit only into
// it. A wrong contact leaves the others satisfied.
TEST(composites, move_the_balls_into_their_bearing) {
  // The races have radii 20 and 30, so a ball of radius 5 fits with its centre at 20 + 5 = 30 - 5
  // = 25. A ball of radius 6 would need 26 for the inner race and 24 for the outer one, and one of
  // its constraints must fail.
  constexpr vec z{0, 0, 1};
  for (const int balls : {1, 3, 20})
    for (const bool is_one_too_large : {false, true}) {
      SCOPED_TRACE(balls);
      host cad;
      object *const outer = cad.body(), *const inner = cad.body();
      cad.fix(outer);
      object* const outer_race = cad.cylinder(outer, {}, z, 30);
      object* const inner_race = cad.cylinder(inner, {150, 40, 10}, z, 20);
      cad.coincide(cad.line(outer, {}, z), cad.line(inner, {150, 40, 10}, z));
      cad.coincide(cad.plane(outer, {}, z), cad.plane(inner, {150, 40, 10}, z));
      for (int i = 0; i < balls; ++i) {
        // The balls are lined up at x = 100, 40, -20 and so on with y = 80, beyond the radius of
        // 30 of the outer race. The drawn side thus suggests the wrong contact with that race.
        const vec at{100. - 60 * i, 80, 20};
        object* const ball = cad.body();
        object* const round = cad.sphere(ball, at, is_one_too_large && i == 0 ? 6 : 5);
        cad.coincide(cad.point(ball, at), cad.plane(outer, {}, z));
        cad.constrain(ZYR_CODE_TANGENCY, round, inner_race);
        cad.constrain(ZYR_CODE_TANGENCY, round, outer_race);
      }
      cad.solve();
      // The bool counts as 0 or 1: the ball that does not fit costs exactly one constraint,
      // however many other balls there are.
      EXPECT_EQ(cad.reported.size(), is_one_too_large);
    }
}

// The balls were drawn outside of both rings. The axis is reversed, but the faces keep the ring from turning
// over.
TEST(composites, stay_in_their_bearing_when_a_reversed_mate_is_denied) {
  constexpr vec z{0, 0, 1};
  host cad;
  object *const inner = cad.body(), *const outer = cad.body();
  cad.fix(inner);
  object* const race = cad.cylinder(outer, {150, 40, 0}, z, 30);
  object* const shaft = cad.cylinder(inner, {}, z, 20);
  constraint* const axis = cad.coincide(cad.line(inner, {}, z), cad.line(outer, {150, 40, 0}, z));
  constraint* const faces = cad.coincide(cad.plane(inner, {}, z), cad.plane(outer, {150, 40, 0}, z));
  // Both mates get a fixed direction. A later change of one of them can then contradict the other.
  for (constraint* each : {axis, faces}) each->dimension->set_align(1);
  for (const vec& at : {vec{100, 80, 0}, vec{40, 80, 0}}) {
    object *const ball = cad.body(), *const round = cad.sphere(ball, at, 5);
    cad.coincide(cad.point(ball, at), cad.plane(inner, {}, z));
    cad.constrain(ZYR_CODE_TANGENCY, round, shaft);
    cad.constrain(ZYR_CODE_TANGENCY, round, race);
  }
  // The first solve brings the outer ring from (150, 40, 0) to the origin and both balls between
  // shaft and race, at 25 from the axis.
  EXPECT_TRUE(cad.solve());
  axis->dimension->set_align(-1);
  cad.solve();
  // Only the changed mate may be blamed. The contacts of the balls must not be reversed or
  // reported in an attempt to satisfy it.
  EXPECT_EQ(cad.reported, std::vector{axis});
  EXPECT_LT(length(race->at), 1e-6);
}

// A ring around a pin of radius 1, which touches it from inside and keeps its direction.
struct ring_around_pin {
  // The ring has radius 4, so its axis is 4 - 1 = 3 from the pin's in the drawn inside contact and
  // 1 + 4 = 5 from it in the outside one. The height is measured from a plane at y = -20, so the
  // ring's axis lies at y = height - 20. A height of 20 suits both contacts, while 24 gives y = 4,
  // which is more than 3 and leaves only the outside contact.
  explicit ring_around_pin(double initial_height) {
    constexpr vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
    cad.fix(ground);
    around = cad.cylinder(ring, {3, 0, 0}, z, 4);
    cad.constrain(ZYR_CODE_TANGENCY, cad.cylinder(ground, {}, z, 1), around);
    cad.parallel(cad.plane(ground, {}, x), cad.plane(ring, {}, x));
    height = cad.distance(cad.plane(ground, {0, -20, 0}, y), cad.plane(ring, {}, y), initial_height);
  }

  // The host must be declared before the two bodies, because their initializers call it and
  // members are initialized in the order of declaration. The last two pointers are set only in the
  // constructor's body.
  host cad;
  object *const ground = cad.body(), *const ring = cad.body();
  object* around;
  constraint* height;
};

TEST(composites, restore_the_drawn_contact_when_a_value_allows_it) {
  ring_around_pin model(20);
  // At 24 and 24.5 the axis lies at y = 4 and y = 4.5, out of reach of the inside contact, so the
  // distance becomes 5. Back at 20, both contacts are possible again, and the drawn one with
  // distance 3 must return.
  for (const auto& [value, from_axis] : {std::pair(20., 3.), {24., 5.}, {24.5, 5.}, {20., 3.}}) {
    model.height->dimension->value(model.height->value = value);
    EXPECT_TRUE(model.cad.solve());
    EXPECT_NEAR(std::hypot(model.around->at.x, model.around->at.y), from_axis, 1e-6);
  }
}

TEST(composites, keep_a_reversed_contact_when_a_constraint_is_added) {
  ring_around_pin model(24);
  auto& [cad, ground, ring, around, height] = model;
  EXPECT_TRUE(cad.solve());
  // A copy is taken, since the next solve updates the object. At a height of 24 the ring is
  // already in outside contact here.
  const vec outside = around->at;
  // Without the height, nothing forces the outside contact any more. The ring must keep it
  // nevertheless and only rise by the new distance of 1. A return to the inside contact would add
  // a sideways motion and make the total larger than 1.
  height->dimension.reset();
  cad.distance(cad.plane(ground, {}, {0, 0, 1}), cad.plane(ring, {}, {0, 0, 1}), 1);
  EXPECT_TRUE(cad.solve());
  EXPECT_NEAR(length(around->at - outside), 1, 1e-6);
}

TEST(composites, are_equal_only_with_the_same_size) {
  host cad;
  // A delta of 0 means that the elements are the same. Each pair below differs in at most one
  // property: the radius, the half angle or, for the spheres, the centre.
  const auto differs = [](object* a, object* b) { return a->element->delta(b->element.get(), 0) != 0; };
  const vec at{1, 2, 3}, up{0, 0, 1};
  EXPECT_FALSE(differs(cad.cylinder(cad.body(), at, up, 1), cad.cylinder(cad.body(), at, up, 1)));
  EXPECT_TRUE(differs(cad.cylinder(cad.body(), at, up, 1), cad.cylinder(cad.body(), at, up, 2)));
  EXPECT_TRUE(differs(cad.cone(cad.body(), at, up, 0.3), cad.cone(cad.body(), at, up, 0.4)));
  EXPECT_TRUE(differs(cad.sphere(cad.body(), at, 1), cad.sphere(cad.body(), {1, 2, 4}, 1)));
}

// A cone that opens upwards with a half angle of 30 degrees, and all elements that can touch it.
TEST(cones, touch_every_kind_of_element) {
  // Each row holds a label for messages, the constraint type and a function that draws the other
  // element on a given body. The functions capture nothing, so they convert to plain pointers.
  const struct {
    const char* what;
    ZYR_type_cst type;
    object* (*other)(host& cad, object* owner);
  } table[] = {
      {"plane, tangent", ZYR_TANGENCY,
       [](host& cad, object* o) {
         // The plane is drawn parallel to the cone's axis. A tangent plane is inclined to it by
         // the half angle, so the body has to turn as well as shift.
         return cad.plane(o, {4, 0, 1}, {1, 0.2, 0});
       }},
      {"point, coincident", ZYR_COINCIDENCE,
       [](host& cad, object* o) {
         return cad.point(o, {4, 1, 1});
       }},
      {"line, coincident", ZYR_COINCIDENCE,
       [](host& cad, object* o) {
         // The line is drawn about 27 degrees off the axis. To lie on the cone, it must be at 30
         // degrees and pass through the apex.
         return cad.line(o, {4, 1, 1}, {0.5, 0, 1});
       }},
      {"line, parallel", ZYR_PARALLELISM,
       [](host& cad, object* o) {
         return cad.line(o, {4, 1, 1}, {0.5, 0, 1});
       }},
      {"circle, coincident", ZYR_COINCIDENCE,
       [](host& cad, object* o) {
         return cad.circle(o, {1, 1, 7}, {0, 0.1, 1}, 2);
       }},
      {"sphere, tangent", ZYR_TANGENCY,
       [](host& cad, object* o) {
         return cad.sphere(o, {1, 1, 7}, 1);
       }},
      {"circle, drawn behind the apex", ZYR_COINCIDENCE,
       [](host& cad, object* o) {
         // The centre is at z = -7, while the cone opens from the origin towards positive z.
         return cad.circle(o, {1, 1, -7}, {0, 0.1, 1}, 2);
       }},
      {"sphere, drawn behind the apex", ZYR_TANGENCY,
       [](host& cad, object* o) {
         return cad.sphere(o, {1, 1, -7}, 1);
       }},
      {"cone, coincident", ZYR_COINCIDENCE,
       [](host& cad, object* o) {
         // The half angles differ, 0.2 radians against pi / 6, so the two surfaces cannot become
         // one.
         return cad.cone(o, {1, 1, 7}, {0, 0.1, 1}, 0.2);
       }},
  };
  for (const auto& [what, type, other] : table) {
    host cad;
    object *ground = cad.body(), *body = cad.body();
    object* cone = cad.cone(ground, {0, 0, 0}, {0, 0, 1}, pi / 6);
    object* touching = other(cad, body);
    cad.fix(ground);
    cad.join(type, cone, touching);
    EXPECT_TRUE(cad.solve()) << what;
    EXPECT_EQ(cone->n_moves, 0) << what;
    // The host moves the cone.
    double aside[4][4] = {{1, 0, 0, 3}, {0, 1, 0, 4}, {0, 0, 1, 0}, {0, 0, 0, 1}};
    // The fixed ground can still be moved by the host. The touching body then has to follow by
    // itself, since the constraint is no longer satisfied where it was left.
    ground->element->move_opt(aside);
    ground->move(motion::translation({3, 4, 0}));
    EXPECT_TRUE(cad.solve()) << what;
  }
}

TEST(cones, are_moved_once_with_their_package) {
  constexpr vec x{1, 0, 0}, z{0, 0, 1};
  host cad;
  object *const unit = cad.body(), *const cup = cad.body(unit), *const lid = cad.body(unit);
  object* const above = cad.cone(lid, {}, z, pi / 6);
  cad.join(ZYR_COINCIDENCE, cad.cone(cup, {}, z, pi / 6), above);
  EXPECT_TRUE(cad.solve());
  double aside[4][4] = {{1, 0, 0, 3}, {0, 1, 0, 4}, {0, 0, 1, 0}, {0, 0, 0, 1}};
  unit->element->move_opt(aside);
  unit->move(motion::translation({3, 4, 0}));
  // Making the planes parallel turns one part against the other by about 37 degrees around the
  // common axis of the cones. This leaves the apex in place, so it must still be at (3, 4, 0). A
  // shift that was applied twice would put it 5 away.
  cad.parallel(cad.plane(cup, {}, x), cad.plane(lid, {}, {0.8, 0.6, 0}));
  EXPECT_TRUE(cad.solve());
  EXPECT_LT(length(above->at - vec{3, 4, 0}), 1e-9);
}

// The solve aligns the tangent planes only within the tolerance. The remaining error must not cause motions.
TEST(cones, do_not_move_far_from_the_origin_when_nothing_has_changed) {
  constexpr double half = 0.5;
  // At coordinates of 1e5, a turn of only 1e-9 radians about the origin shifts a point by about
  // 1e-4, a hundred times the limit at the end of this test.
  constexpr vec o{1e5, -1e5, 1e5}, x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
  // These are normals of planes that touch a cone along one line through its apex. For the axis z
  // that line runs along (sin, 0, cos), and its dot product with on_z is cos * sin - sin * cos =
  // 0.
  const vec on_x{-std::sin(half), 0, std::cos(half)}, on_z{std::cos(half), 0, -std::sin(half)};
  for (const double angle : {0.07, 0.08}) {
    host cad;
    object *const ground = cad.body(), *const arm = cad.body(), *const link = cad.body();
    cad.fix(ground);
    const auto drawn_off = [&o](double by) {
      return motion::rotation(o, unit({1, 2, 2}), by) * motion::translation({0.3, -0.2, 0.5});
    };
    // The geometry of arm and link is laid out where every constraint holds and then displaced by
    // a or b. A solution therefore exists for certain: undoing both motions.
    const motion a = drawn_off(angle), b = drawn_off(-0.7 * angle);
    object* const end = cad.point(arm, a(o + vec{5, 1, 2}));
    const vec apex = o + vec{3, 4, 5}, other_apex = o + vec{-3, 2, 1}, cup = o + vec{-5, 3, 1};
    cad.join(ZYR_TANGENCY, cad.cone(ground, apex, x, half), cad.plane(arm, a(apex), a.turn(on_x)));
    cad.constrain(ZYR_CODE_TANGENCY, cad.sphere(ground, o + vec{9, 9, 9}, 1),
                  cad.plane(arm, a(o + vec{8, 9, 9}), a.turn(x)));
    cad.coincide(cad.cylinder(arm, a(o + vec{1, 2, 3}), a.turn(y), 1),
                 cad.cylinder(link, b(o + vec{1, 2, 3}), b.turn(y), 1));
    cad.join(ZYR_TANGENCY, cad.cone(ground, other_apex, z, half),
             cad.plane(link, b(other_apex), b.turn(on_z)));
    // The circle of radius 1 sits 1 / tan(half), about 1.83, from the apex, where the cone has the
    // same radius.
    cad.join(ZYR_COINCIDENCE, cad.cone(arm, a(cup), a.turn(z), half),
             cad.circle(link, b(cup + 1 / std::tan(half) * z), b.turn(z), 1));
    EXPECT_TRUE(cad.solve());
    const vec there = end->at;
    // Nothing has changed, but the package is marked as out of date so that it is solved again.
    // Its end point must stay where the first solve put it.
    cad.assembly()->package()->setuptodate(0);
    EXPECT_TRUE(cad.solve());
    EXPECT_LT(length(end->at - there), 1e-6) << angle;
  }
}

TEST(cones, keep_a_contact_after_a_drag) {
  for (const ZYR_type_cst type : {ZYR_COINCIDENCE, ZYR_TANGENCY, ZYR_DISTANCE})
    for (const bool is_rod : {false, true}) {
      // The cylinder is tried only with tangency, the line with all three types. That makes four
      // cases.
      if (is_rod && type != ZYR_TANGENCY) continue;
      host cad;
      object *ground = cad.body(), *needle = cad.body();
      object* cone = cad.cone(ground, {0, 0, 0}, {0, 0, 1}, pi / 6);
      const vec at{3, 0, 5}, along{0.5, 0.1, 1};
      object* axis = is_rod ? cad.cylinder(needle, at, along, 1) : cad.line(needle, at, along);
      cad.fix(ground);
      cad.join(type, cone, axis);
      cad.solve();
      EXPECT_TRUE(cad.reported.empty());
      // The needle is led around a tilted axis in ten steps of 0.1 radians.
      for (int i = 0; i < 10; ++i) cad.drag({needle}, motion::rotation({}, {0, 0.3, 1}, 0.1));
      cad.end_drag();
      const vec led = axis->along;
      // The needle was drawn with only a small y component in its direction, so this shows that
      // the drag has really turned it. Otherwise the comparison below would prove nothing.
      EXPECT_GT(led.y, 0.3);
      cad.solve();
      EXPECT_TRUE(cad.reported.empty());
      // The drag must already end in a valid contact, so that the following solve has no reason to
      // turn the needle again.
      EXPECT_LT(length(axis->along - led), 1e-6) << type;
    }
}

// The ring was drawn upside down. Another constraint turns it over, and then it lies in the cone.
TEST(cones, hold_a_ring_that_another_constraint_turns_over) {
  host cad;
  object *const ground = cad.body(), *const body = cad.body();
  cad.fix(ground);
  const vec at{1, 0, 4}, down{0, 0.1, -1};
  object* const ring = cad.circle(body, at, down, 1);
  // The plane shares the ring's drawn direction, and the alignment of 1 demands that this
  // direction point upwards. The body must turn over, and the ring of radius 1 then rests at a
  // height of sqrt(3).
  cad.parallel(cad.plane(ground, {}, {0, 0, 1}), cad.plane(body, at, down))->dimension->set_align(1);
  cad.join(ZYR_COINCIDENCE, cad.cone(ground, {}, {0, 0, 1}, pi / 6), ring);
  EXPECT_TRUE(cad.solve());
  EXPECT_LT(length(ring->at - vec{0, 0, std::sqrt(3.0)}), 1e-5);
}

// The tip of the body is above the ring or below it. Each case allows only one direction of the ring.
TEST(cones, hold_a_ring_in_the_direction_that_other_constraints_require) {
  constexpr vec up{0, 0, 1};
  const double height = std::sqrt(3.0);
  for (const double drawn_at : {4., -4.})
    for (const double ahead : {1., -1.}) {
      SCOPED_TRACE(testing::Message() << "from " << drawn_at << ", tip at " << ahead);
      host cad;
      object *const ground = cad.body(), *const body = cad.body();
      cad.fix(ground);
      object* const ring = cad.circle(body, {1, 0, drawn_at}, up, 1);
      // The tip is always drawn 1 above the ring, on its axis. With ahead = -1 it must end up
      // below the ring, which is possible only if the body turns over.
      object* const tip = cad.point(body, {1, 0, drawn_at + 1});
      cad.join(ZYR_COINCIDENCE, cad.cone(ground, {}, up, pi / 6), ring);
      // The reference plane is far below, at z = -20. Both required positions of the tip, about
      // 2.7 and 0.7, and the drawn ones are on the same side of it, so the distance itself leaves
      // no doubt about the side.
      cad.distance(cad.plane(ground, {0, 0, -20}, up), tip, 20 + height + ahead);
      for (const bool is_dragged : {false, true}) {
        if (is_dragged) {
          cad.drag({body}, motion::rotation({}, {0, 0.3, 1}, 0.2));
          cad.end_drag();
          // The second round forces a new solve from the state that the drag has left. It must
          // find the same direction of the ring again.
          cad.assembly()->package()->setuptodate(0);
        }
        EXPECT_TRUE(cad.solve());
        EXPECT_LT(length(ring->at - height * up), 1e-5);
        EXPECT_LT(length(tip->at - (height + ahead) * up), 1e-5);
      }
    }
}

// After the drag, the apex lies on that side of the ring on which it would lie beyond the apex.
TEST(cones, hold_a_ring_after_a_drag) {
  host cad;
  object *const ground = cad.body(), *const body = cad.body();
  cad.fix(ground);
  object* const ring = cad.circle(body, {0, 4, 1}, {0, -0.5, 1}, 1);
  cad.join(ZYR_COINCIDENCE, cad.cone(ground, {}, {0, 0, 1}, pi / 6), ring);
  EXPECT_TRUE(cad.solve());
  cad.drag({body}, motion::translation({0.2, 0, 0}));
  cad.end_drag();
  // No solve follows the drag, so the drag itself has to hold the ring. The ring can only spin
  // about the cone's axis, and the sideways pull of 0.2 must have no effect.
  EXPECT_LT(length(ring->at - vec{0, 0, std::sqrt(3.0)}), 1e-5);
}

TEST(cones, hold_a_ring_from_behind_the_apex_beside_a_conflict) {
  constexpr vec up{0, 0, 1};
  host cad;
  object *const ground = cad.body(), *const other = cad.body();
  cad.fix(ground);
  cad.join(ZYR_COINCIDENCE, cad.cone(ground, {}, up, pi / 6), cad.circle(cad.body(), {1, 0, -4}, up, 1));
  // A plane cannot be at distances 3 and 5 at once, so one of these two must be reported. They
  // concern a body of their own, and the conflict must not keep the ring from being brought out
  // from behind the apex.
  for (const double gap : {3., 5.})
    cad.distance(cad.plane(ground, {}, up), cad.plane(other, 3 * up, up), gap);
  cad.solve();
  EXPECT_EQ(cad.reported.size(), 1);
}

TEST(cones, follow_a_changed_distance) {
  host cad;
  object *ground = cad.body(), *body = cad.body();
  object* cone = cad.cone(ground, {0, 0, 0}, {0, 0, 1}, pi / 6);
  cad.fix(ground);
  constraint* gap = cad.join(ZYR_DISTANCE, cone, cad.plane(body, {4, 0, 1}, {1, 0.2, 0}));
  // The second value is smaller, so the plane has to come closer to the cone again from a position
  // that was already solved.
  for (const double value : {2.0, 0.5}) {
    gap->dimension->value(gap->value = value);
    EXPECT_TRUE(cad.solve()) << value;
  }
}

TEST(cones, use_a_priority_that_is_set_later) {
  host cad;
  setMODE_SOLVE(2);
  // The ball is drawn in contact: its centre is 2 / sin(30°) = 4 above the apex.
  object *const ground = cad.body(), *const ball = cad.sphere(cad.body(), {0, 0, 4}, 2);
  cad.fix(ground);
  constraint* const touch = cad.join(ZYR_TANGENCY, cad.cone(ground, {0, 0, 0}, {0, 0, 1}, pi / 6), ball);
  EXPECT_TRUE(cad.solve());
  // The priorities are set after the first solve, when the contact already exists in the engine.
  // The later solve must use them: the contact with 0 has to hold against the distance with 1, and
  // nothing is reported.
  touch->dimension->set_priority(0);
  constraint* const wrong = cad.distance(cad.point(ground, {0, 0, 0}), ball, 1);
  wrong->dimension->set_priority(1);
  cad.solve();
  EXPECT_TRUE(cad.reported.empty());
  EXPECT_LT(touch->error(), 1e-6);
}

// The ends, the constraint and the copy that the engine has created may be deleted in any order, also while
// the constraint is converted to a coincidence.
TEST(cones, may_be_deleted_in_any_order) {
  // Four steps have 4! = 24 orders. The loop goes through them twice, and the second half also
  // converts the constraint before anything is deleted.
  for (int order = 0; order < 48; ++order) {
    host cad;
    object* const cone = cad.cone(cad.body(), {0, 0, 0}, {0, 0, 1}, pi / 6);
    object* const ball = cad.sphere(cad.body(), {0, 0, 3}, 2);
    constraint* const touch = cad.join(ZYR_TANGENCY, cone, ball);
    EXPECT_TRUE(cad.solve());
    if (order >= 24) {
      EXPECT_EQ(cad.assembly()->package()->eventually_convert_distances(), 1);
    }
    std::vector<int> steps = {0, 1, 2, 3};
    // After 24 permutations the sequence starts over, so order 25 gives the same steps as order 1:
    // 0, 1, 3, 2.
    for (int i = 0; i < order; ++i) std::ranges::next_permutation(steps);
    // Nothing is checked after the resets. A case passes if they and the destruction of the host
    // run to the end.
    for (const int step : steps) {
      if (step == 0) cone->element.reset();
      if (step == 1) ball->element.reset();
      if (step == 2) touch->dimension.reset();
      if (step == 3) touch->copies[0].reset();
    }
  }
}

}  // namespace
