// Mechanisms that are dragged in many small steps, compared with where geometry says that they have to be.

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <vector>

#include "application/application.h"
#include "application/check.h"
#include "support/small_stack.h"
#include "support/solved_by.h"

namespace {

using in_memory::geometry;

const vec up = {0, 0, 1};

// The tolerance is absolute. A coordinate that isn't a number fails too, since it compares false
// with any bound. The message names both places because many callers compare in a loop.
void expect_near(const vec& found, const vec& expected, double tolerance = 1e-6) {
  EXPECT_LE(length(found - expected), tolerance)
      << "at (" << found.x << ", " << found.y << ", " << found.z << ") instead of (" << expected.x << ", "
      << expected.y << ", " << expected.z << ")";
}

TEST(drag, counts_a_motion_from_where_the_drag_began) {
  for (const bool is_fixed : {false, true}) {
    application app;
    geometry* point = app.point({1, 2, 3});
    if (is_fixed) app.fixed(point);
    for (int i = 1; i <= 3; ++i) {
      // Each motion is the whole way since the drag began, not a step: x goes 2, 3, 4. Added up,
      // the three would take the point to 1 + 1 + 2 + 3 = 7. A fixed point has to follow in the
      // same way.
      EXPECT_TRUE(app.drag({point}, motion::translation({1.0 * i, 0, 0})));
      expect_near(point->at, {1.0 + i, 2, 3});
    }
    // The motion of the last step again: the point stays at 4.
    EXPECT_TRUE(app.drag({point}, motion::translation({3, 0, 0})));
    expect_near(point->at, {4, 2, 3});

    // This ends the drag, so the next motion counts from the drawn place again: 1 + 5 = 6, not 4 +
    // 5.
    app.undo(HXL3_UNDO_TO_INITIAL);
    expect_near(point->at, {1, 2, 3});
    EXPECT_TRUE(app.drag({point}, motion::translation({5, 0, 0})));
    expect_near(point->at, {6, 2, 3});
  }
}

TEST(drag, can_be_undone_since_the_evaluation_before_it) {
  application app;
  geometry* point = app.point({3, 4, 1});
  app.distance(point, app.fixed(app.plane({0, 0, 0}, up)), 2);
  // Lifts the point from z = 1 to 2, as the distance asks. The drag starts there, so both undo
  // modes must come back to (3, 4, 2) and not to the drawn (3, 4, 1).
  app.evaluate();
  for (const HXL3_undo_mode mode : {HXL3_UNDO_TO_PREVIOUS, HXL3_UNDO_TO_INITIAL}) {
    EXPECT_TRUE(app.drag({point}, motion::translation({1, 0, 0})));
    expect_near(point->at, {4, 4, 2});
    app.undo(mode);
    expect_near(point->at, {3, 4, 2});
    // Closes the drag, so that the second mode is tried on a new one from the same place.
    app.evaluate();
  }
}

// The first call also evaluates the model, and the undo takes that back as well.
TEST(drag, evaluates_the_model_again_after_an_undo) {
  application app;
  geometry *lamp = app.point({5, 0, 0}), *dragged = app.point({0, 9, 0});
  app.distance(lamp, app.fixed(app.point({})), 3);
  for (int i = 0; i < 2; ++i) {
    // The lamp is drawn at 5 but has to be 3 from the origin, which only an evaluation brings
    // about. After the undo it is off again, so the second call can't rely on the evaluation of
    // the first. The dragged point is bound to nothing and shows that both motions count from the
    // same start.
    app.drag({dragged}, motion::translation(up));
    expect_near(dragged->at, {0, 9, 1});
    EXPECT_TRUE(app.satisfied());
    if (i == 0) app.undo();
  }
}

TEST(drag, ends_with_a_change_of_the_model_and_takes_it_along_from_the_first_step_on) {
  application app;
  geometry *floor = app.fixed(app.plane({0, 0, 0}, up)), *held = app.point({3, 4, 1}),
           *other = app.point({9, 9, 1});
  auto* height = app.distance(held, floor, 1);
  app.distance(other, floor, 1);
  app.evaluate();
  const motion by = motion::translation({1, 0, 0});
  EXPECT_TRUE(app.drag({held}, by));
  expect_near(held->at, {4, 4, 1});

  // Drawn at a distance of 1 from where the first drag left the held point, not from where that
  // was drawn.
  geometry* added = app.point({4, 5, 1});
  app.distance(held, added, 1);
  height->value = 2;
  // The change has ended the first drag, so the motion now counts from (4, 4, 1). Two equal calls
  // give x = 5, not 6.
  for (int i = 0; i < 2; ++i) EXPECT_TRUE(app.drag({held}, by));
  expect_near(held->at, {5, 4, 2});
  EXPECT_TRUE(app.satisfied());
  EXPECT_EQ(app.status(added), HXL3_G_UNDER_DEFINED);
  // Only the fixed floor joins this point to what has changed, and its own distance holds. So
  // nothing may have moved it.
  EXPECT_EQ(other->n_moves, 0);

  // Goes back to the start of the second drag. There the held point has the height 1 while its
  // dimension already says 2, so the model needs another evaluation before it is satisfied.
  app.undo(HXL3_UNDO_TO_INITIAL);
  expect_near(held->at, {4, 4, 1});
  expect_near(added->at, {4, 5, 1});
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
}

// A body that can only turn about the z axis.
struct hinged_body {
  // app comes first because the initialisers of the geometry below use it, and members are made in
  // the order of their declaration.
  application app;
  geometry *axle = app.line({0, 0, 0}, up), *face = app.plane({0, 0, 0}, up), *handle = app.point({5, 0, 0});
  geometry* body = app.set({axle, face, handle});

  hinged_body() {
    // On the axle alone, the body could still slide along z and turn about it. The face takes the
    // slide.
    app.coincident(axle, app.fixed(app.line({0, 0, 0}, up)));
    app.coincident(face, app.fixed(app.plane({0, 0, 0}, up)));
  }
  // Signed, from -pi to pi, and 0 as drawn.
  double angle() const { return std::atan2(handle->at.y, handle->at.x); }
};

TEST(drag, turns_a_crank_all_the_way_round) {
  hinged_body crank;
  // Steps of 9 degrees. The first one asks for the drawn place of the handle, and the last one
  // comes back to it after a whole turn, past the jump of the angle from pi to -pi.
  for (int i = 0; i <= 40; ++i) {
    const double angle = 2.0 * std::numbers::pi * i / 40;
    const vec towards = {std::cos(angle), std::sin(angle), 0};
    EXPECT_TRUE(crank.app.drag_to_ray(crank.body, 5.0 * towards, up));
    expect_near(crank.handle->at, 5.0 * towards);
    EXPECT_TRUE(crank.app.satisfied());
  }
}

TEST(drag, swings_a_door_that_is_pushed_and_turns_one_about_an_axis_far_off) {
  hinged_body pushed, turned;
  double last = 0.0;
  for (int i = 1; i <= 10; ++i) {
    // The hinge forbids this shift, and the body can only turn. It needn't reach the hand, but
    // each further push has to turn it further.
    EXPECT_TRUE(pushed.app.drag({pushed.body}, motion::translation({0, 0.2 * i, 0})));
    EXPECT_GT(pushed.angle(), last);
    last = pushed.angle();
    // The hinge can't go round a point 100 away, so only the turning part of the motion is left.
    // The body has to turn about its own hinge by just the angle of the motion.
    EXPECT_TRUE(turned.app.drag({turned.body}, motion::rotation({100, 0, 0}, up, 0.1 * i)));
    EXPECT_NEAR(turned.angle(), 0.1 * i, 1e-8);
  }
  EXPECT_TRUE(pushed.app.satisfied());
  EXPECT_TRUE(turned.app.satisfied());

  // The option is another one, but the drag goes on, and its hinge is where this motion takes it.
  const motion about_hinge = motion::rotation({0, 0, 0}, up, 0.5),
               elsewhere = motion::rotation({1, 0, 0}, up, 0.5);
  // With HXL3_DRAG_SPECIFIC, the answer tells whether the body is where the motion would take it.
  // From the angle of 1 at which the loop ended, it turns back to 0.5 for the motion about its
  // hinge. The same turn about (1, 0, 0) would take the hinge off its line.
  const auto is_there = [&](const motion& asked) {
    return turned.app.drag({turned.body}, asked, HXL3_DRAG_MINIMUM_MOVE, HXL3_DRAG_SPECIFIC);
  };
  EXPECT_TRUE(is_there(about_hinge));
  EXPECT_FALSE(is_there(elsewhere));
}

TEST(drag, turns_a_wheel_past_a_full_turn) {
  application app;
  geometry *hub = app.line({0, 0, 0}, up), *side = app.plane({0, 0, 0}, up), *rim = app.point({3, 0, 0});
  geometry* wheel = app.set({hub, side, rim, app.point({-3, 0, 0})});
  app.coincident(hub, app.fixed(app.line({0, 0, 0}, up)));
  app.coincident(side, app.fixed(app.plane({0, 0, 0}, up)));
  // From 45 to 405 degrees. As a matrix, the eighth motion is no motion at all and the ninth is
  // the first one again, so the wheel has to be led on from where the last step left it.
  for (int i = 1; i <= 9; ++i) {
    const motion turn = motion::rotation({0, 0, 0}, up, i * std::numbers::pi / 4);
    EXPECT_TRUE(app.drag({wheel}, turn));
    expect_near(rim->at, turn({3, 0, 0}));
  }
}

// The centre of the shaft isn't quite on its axis, and the hand shakes.
TEST(drag, slides_a_shaft_in_its_bearing_without_spinning_it) {
  application app;
  geometry *shaft = app.cylinder({0, 0, 0}, up, 2), *key = app.plane({1.5, 0, 5}, {1, 0, 0});
  // The planes are given by points 0.3 beside the axis, so the middle of the body's points isn't
  // on the axis either.
  app.set({shaft, app.plane({0.3, 0, 0}, up), app.plane({0, 0.3, 20}, up), key});
  app.concentric(shaft, app.fixed(app.line({0, 0, 0}, up)));
  for (int i = 1; i < 12; ++i) {
    // The way along the axis grows to 3 at i = 6 and falls to 0.5 at i = 11, while the hand strays
    // aside by up to 0.1. Only the part along the axis can be followed. The part across it must
    // not turn the shaft, which the key would show.
    const double along = 0.5 * std::min(i, 12 - i), aside = 0.1 * std::sin(i);  // and back
    EXPECT_TRUE(app.drag({shaft}, motion::translation({aside, 0.04 * along, along})));
    EXPECT_NEAR(shaft->at.z, along, 1e-8);
    expect_near(key->along, {1, 0, 0});
  }
}

TEST(drag, does_not_spin_a_wheel_that_is_held_beside_its_axle) {
  application app;
  geometry *hub = app.line({0, 0, 0}, up), *side = app.plane({0, 0, 0}, up), *rim = app.point({20, 1, 0});
  geometry* wheel = app.set({hub, side, rim, app.point({-20, 0, 0})});
  app.coincident(hub, app.fixed(app.line({0, 0, 0}, up)));
  app.coincident(side, app.fixed(app.plane({0, 0, 0}, up)));
  // The hub can't move, so no shift can be followed. The two points of the wheel lie nearly
  // opposite each other, at x = 20 and x = -20: a turn that brings one closer to its asked place
  // takes the other one away from it. So the wheel has to stay, though the hand goes as far as
  // (1.5, 0.9).
  for (int i = 1; i <= 3; ++i) EXPECT_TRUE(app.drag({wheel}, motion::translation({0.5 * i, 0.3 * i, 0})));
  expect_near(rim->at, {20, 1, 0});
}

// The application may name any point of a plane.
TEST(drag, turns_a_wheel_whose_side_is_given_by_a_distant_point) {
  application app;
  // (50, 0, 0) only tells where the plane is. Taken for a part of the wheel, it would put the
  // middle of the body far from the axle. The hand stays at 4.4, outside the rim at 4, so the rim
  // has to be on the line from the axle to the hand.
  geometry *axle = app.line({0, 0, 0}, up), *side = app.plane({50, 0, 0}, up), *rim = app.point({4, 0, 0});
  app.set({axle, side, rim});
  app.coincident(axle, app.fixed(app.line({0, 0, 0}, up)));
  app.coincident(side, app.fixed(app.plane({0, 0, 0}, up)));
  for (int i = 0; i <= 20; ++i) {
    const vec to_hand = {std::cos(0.2 * i), std::sin(0.2 * i), 0};
    app.drag_to_ray(rim, 4.4 * to_hand, up);
    expect_near(rim->at, 4 * to_hand);
  }
}

// Close to the axis, the direction to the hand is ill-conditioned.
TEST(drag, turns_a_shaft_step_by_step_for_a_hand_that_passes_its_axis) {
  application app;
  geometry *axis = app.line({0, 0, 0}, up), *end = app.plane({0, 0, 0}, up),
           *key = app.plane({0, 0, 4}, {1, 0, 0});
  geometry* handle = app.point({0.5, 0, 0});
  app.set({axis, end, key, handle, app.point({0, 0, 5})});
  app.coincident(axis, app.fixed(app.line({0, 0, 0}, up)));
  app.coincident(end, app.fixed(app.plane({0, 0, 0}, up)));
  for (int i = 0; i <= 20; ++i) {
    const vec before = key->along;
    // The hand passes the axis at a distance of 0.05. From x = 0.1 to x = -0.1, its direction
    // swings from 27 to 153 degrees in one step, while the key may turn by about 45 at most, as
    // its cosine must exceed 0.7. The later steps have to make up for the rest, until the key
    // faces -x.
    EXPECT_TRUE(app.drag_to_ray(handle, {0.5 - 0.2 * i, 0.05, 0}, up));
    EXPECT_GT(dot(key->along, before), 0.7) << i;
  }
  EXPECT_LT(key->along.x, -0.99);
}

TEST(drag, leaves_a_shaft_upright_in_a_wide_bore) {
  application app;
  geometry *bore = app.fixed(app.cylinder({0, 0, 0}, up, 3)), *shaft = app.cylinder({0, 0, 0}, up, 1);
  // Drawn on one axis, the walls are 3 - 1 = 2 apart all round, as asked. The motion below also
  // tilts the shaft by 0.1, which it must not take over.
  app.distance(shaft, bore, 2)->to_boundary();
  EXPECT_TRUE(app.drag({app.set({shaft, app.point({0, 0, 5})})},
                       motion::translation({0, 1, 1}) * motion::rotation({}, {1, 0, 0}, 0.1)));
  EXPECT_TRUE(app.satisfied());
  expect_near(shaft->along, up);
}

// If the bar leaned against the rail, however little, their distance would be where they cross, far away.
TEST(drag, moves_what_hangs_on_a_bar_beside_a_rail) {
  for (const double drawn_off : {0.0, 1e-12, -1e-12}) {
    application app;
    geometry *rail = app.fixed(app.line({0, 0, 1}, {drawn_off, 1, drawn_off})),
             *bar = app.line({1, 0, 2}, {0, 1, 0}), *post = app.line({2, 0, 2}, up),
             *foot = app.point({2, 0, 2}), *ring = app.point({0.4, 1.2, 3});
    app.set({bar, post, foot});
    app.fixed(foot);
    app.distance(rail, bar, std::sqrt(2.0));
    app.distance(ring, post, 2);
    app.distance(ring, foot, std::sqrt(5.0));
    // The post stands at (2, 0), and the ring keeps 2 away from it. The hand goes 0.1 along the
    // tangent of that circle, which misses the circle by only 0.0025. So the ring gets there
    // within the tolerance, and the bar has no need to turn.
    EXPECT_TRUE(app.drag({ring}, motion::translation({0.06, 0.08, 0})));
    EXPECT_TRUE(app.satisfied());
    expect_near(ring->at, {0.46, 1.28, 3}, 0.01);
    expect_near(bar->along, {0, 1, 0});
  }
}

// The same for two shafts that turn together.
TEST(drag, turns_a_shaft_along_with_the_one_beside_it) {
  application app;
  geometry *foot = app.point({0, 0, 0}), *shaft = app.line({5, 0, 0}, up);
  geometry *beside = app.line({5, 2, 0}, up), *grip = app.point({5, 2, 0});
  app.set({foot, shaft});
  app.set({beside, grip});
  app.coincident(foot, app.fixed(app.point({0, 0, 0})));
  app.parallel(shaft, beside);
  app.distance(shaft, beside, 2);
  // Upright, the lines couldn't reach that far: (9, 1) is sqrt(82) = 9.06 from the foot, and the
  // distances of 5 and 2 add up to 7. The grip gets there only if its line leans, and the shaft
  // has to lean with it to stay parallel.
  EXPECT_TRUE(app.drag({grip}, motion::translation({4, -1, 3})));
  EXPECT_TRUE(app.satisfied());
  expect_near(grip->at, {9, 1, 3});
}

// As parallel lines, they would have their distance only at another height.
TEST(drag, leaves_a_rod_skew_to_the_one_that_it_passes) {
  application app;
  // The rod passes 2 above the fixed line and leans against it by 0.004, so their distance is the
  // height between them. If they were parallel, the 2 between them across would count as well, and
  // they would be 2.83 apart at this height.
  geometry *axle = app.line({0, 0, 0}, up), *rod = app.line({-6, 0, 0}, unit({0.004, 1, 0}));
  app.set({axle, rod});
  app.concentric(axle, app.fixed(app.line({0, 0, 0}, up)));
  app.distance(rod, app.fixed(app.line({-8, 0, -2}, {0, 1, 0})), 2);
  for (int i = 1; i <= 4; ++i) app.drag({rod}, motion::translation({0, -0.07 * i, 0}));
  const vec there = rod->at;
  // The drag has to leave a solution that an evaluation accepts as it is, without going over to
  // the parallel one.
  app.evaluate();
  expect_near(rod->at, there);
}

TEST(drag, takes_fixed_geometry_where_it_is_asked_to) {
  application app;
  geometry *hook = app.fixed(app.point({0, 0, 0})), *hanging = app.point({3, 0, 0});
  app.distance(hook, hanging, 3);
  for (int i = 1; i <= 10; ++i) {
    // What is fixed doesn't give way to other geometry, but the hand may move it. The hanging
    // point has to keep its distance of 3 from the new place, and the hook counts as fixed
    // afterwards as before.
    EXPECT_TRUE(app.drag({hook}, motion::translation({0, 1.0 * i, 0})));
    expect_near(hook->at, {0, 1.0 * i, 0});
    EXPECT_TRUE(app.satisfied());
  }
  EXPECT_EQ(app.status(hook), HXL3_G_FIXED);
}

// The body moves as a whole, with everything that constraints join to its members.
TEST(drag, takes_a_fixed_body_by_one_of_its_members) {
  application app;
  geometry *rail = app.line({0, 0, 0}, {0, 1, 0}), *grip = app.point({2, 0, 0}),
           *slider = app.plane({0, 0, 0}, up);
  app.fixed(app.set({rail, grip}));
  app.set({slider, app.point({1, 1, 1})});
  auto* contact = app.coincident(slider, rail);
  // Lifts the grip by 0.3, and with it the rail in the same body. The slider belongs to another
  // body that only the contact joins to this one, and it has to rise as well.
  EXPECT_TRUE(app.drag({grip}, motion::translation({0.1, 0, 0.3})));
  expect_near(grip->at, {2.1, 0, 0.3});
  EXPECT_TRUE(app.satisfied(contact));
}

TEST(drag, leaves_a_fixed_body_with_what_it_holds) {
  application app;
  geometry *walls[3], *sides[3];
  for (int i = 0; i < 3; ++i) {
    // The comparisons give 1 on the i-th axis and 0 on the others, so the normals are x, y and z.
    const vec across = {1.0 * (i == 0), 1.0 * (i == 1), 1.0 * (i == 2)};
    walls[i] = app.plane({0, 0, 0}, across);
    sides[i] = app.plane({0, 0, 0}, across);
    app.coincident(walls[i], sides[i]);
  }
  app.fixed(app.set({walls[0], walls[1], walls[2]}));
  geometry* box = app.set({sides[0], sides[1], sides[2]});
  // Here the free box is dragged, not the fixed body that holds it. Three planes leave the box no
  // freedom, so it has to stay instead of taking the walls along.
  app.drag({box}, motion::translation({0.5, 0.3, 0}));
  expect_near(walls[0]->at, {0, 0, 0});
  EXPECT_TRUE(app.satisfied());
}

TEST(drag, takes_a_lid_along_with_its_box) {
  application app;
  const vec right = {1, 0, 0}, beside = {3, 0, 0};
  auto *rim = app.plane({}, up), *edge = app.line({}, up), *front = app.plane({}, right);
  geometry* box = app.set({rim, edge, front});
  auto *lid_rim = app.plane(beside, up), *lid_edge = app.line(beside, up),
       *lid_front = app.plane(beside, right), *pin = app.point({0, 1, 0});
  app.set({lid_rim, lid_edge, lid_front, pin});
  app.coincident(rim, lid_rim);
  app.coincident(edge, lid_edge);
  app.parallel(front, lid_front);
  app.coincident(pin, app.fixed(app.curve(in_memory::along_x)));
  app.evaluate();
  // Rim, edge and front make one rigid piece of box and lid, so the curve on which the pin lies
  // binds both. A mere shift by (0.1, 2, 3) would lift the pin off it. So the constraints are
  // checked here, not the place.
  app.drag({box}, motion::translation({0.1, 2, 3}));
  EXPECT_TRUE(app.satisfied());
}

// The column turns and slides in its sleeve. If it only slid, the arm would rise beside the hand.
TEST(drag, turns_a_column_by_the_arm_that_is_hinged_to_it) {
  application app;
  const vec top = {0, 0, 10}, across = {0, 1, 0};
  auto *axis = app.line({}, up), *bearing = app.line(top, across), *fork = app.plane(top, across);
  // Bearing and fork make a hinge about the y axis, 10 above the ground. The arm can only swing up
  // and down against the column, so the column has to turn before the tip can leave the xz plane.
  app.set({axis, bearing, fork});
  auto *pin = app.line(top, across), *side = app.plane(top, across), *tip = app.point({5, 0, 10});
  app.set({pin, side, tip});
  app.coincident(axis, app.fixed(app.line({}, up)));
  app.coincident(bearing, pin);
  app.coincident(fork, side);
  app.evaluate();
  for (int i = 0; i <= 20; ++i) {
    const vec hand = {5.0 * std::cos(0.05 * i), 5.0 * std::sin(0.05 * i), 0};
    app.drag_to_ray(tip, hand, up);
    // The height is left out: the line of sight is upright, so the hand says nothing about it.
    expect_near({tip->at.x, tip->at.y, 0}, hand);
  }
  EXPECT_TRUE(app.satisfied());
}

TEST(drag, slides_a_box_whose_height_is_said_twice_and_rounded) {
  application app;
  geometry *floor = app.fixed(app.plane({0, 0, 0}, up)), *bottom = app.plane({0, 0, 2}, up),
           *corner = app.point({1, 2, 3});
  app.distance(floor, bottom, 2);
  // Both distances give the height of the same rigid body, and they differ by 3e-9. They have to
  // pass for one statement that is made twice, so that the body can still slide.
  app.distance(floor, corner, 3.000000003);
  EXPECT_TRUE(app.drag({app.set({bottom, corner})}, motion::translation({0.1, 0, 0})));
  expect_near(corner->at, {1.1, 2, 3});
  EXPECT_TRUE(app.satisfied());
}

// The planes lean against each other by less than the resolution: so their error depends on the place.
TEST(drag, leads_home_what_is_held_twice_and_rounded) {
  application app;
  geometry *held = app.point({0, 0, 0}), *follower = app.point({0, 2, 0});
  // Two planes through the origin, the second one leaning by 1e-9. At x = 4 they are 4e-9 apart,
  // at x = 0 they agree.
  for (const double lean : {0.0, 1e-9}) app.distance(held, app.fixed(app.plane({0, 0, 0}, {lean, 0, 1})), 0);
  app.distance(follower, app.fixed(app.plane({0, 0, 0}, up)), 0);
  app.distance(held, follower, 2);
  // Out to 4 and back, as whole motions from the start. The follower could go round the held
  // point, so it would show any drift that the small disagreement causes on the way.
  for (const double x : {1, 2, 3, 4, 3, 2, 1, 0})
    EXPECT_TRUE(app.drag({held}, motion::translation({x, 0, 0})));
  expect_near(held->at, {0, 0, 0});
  expect_near(follower->at, {0, 2, 0});
}

// Turned, the block is on the other side of the wall than it was drawn.
TEST(drag, moves_nothing_as_long_as_the_hand_stays) {
  application app;
  const vec right = {1, 0, 0};
  auto *side = app.plane({3, 3, -1}, right), *bottom = app.plane({-4, 0, 2}, {0, 1, 0}),
       *block = app.set({side, bottom});
  app.distance(app.fixed(app.plane({}, right)), side, 2);
  app.distance(app.fixed(app.plane({}, up)), bottom, 2);
  app.evaluate();
  const vec there = side->at;
  // The empty motion is the identity: the hand takes hold and stays. The place to keep is the one
  // after the evaluation, because the bottom is drawn square to the plane from which it has a
  // distance, so the block has to turn first.
  app.drag({block}, {});
  expect_near(side->at, there);
}

TEST(drag, turns_a_wheel_and_leaves_what_touches_it) {
  application app;
  auto *floor = app.fixed(app.plane({}, up)), *wheel = app.circle({0, 0, 0}, up, 3),
       *beside = app.circle({5, 0, 0}, up, 2);
  for (geometry* each : {wheel, beside}) app.coincident(each, floor);
  app.radius(wheel, 3);
  app.tangent(wheel, beside);
  // The motion turns the wheel in itself, by 2 radians in the end. The other circle is free to go
  // round it and to change its radius, and has to do neither: it is drawn in touch, at 3 + 2 = 5.
  for (int i = 1; i <= 5; ++i) app.drag({wheel}, motion::rotation({}, up, 0.4 * i));
  expect_near(beside->at, {5, 0, 0}, 0.01);
  EXPECT_NEAR(beside->radius, 2, 0.01);
}

// The rod touches the tube on its far side, as seen from where it was drawn.
TEST(drag, keeps_a_rod_on_a_torus) {
  application app;
  // The rod is sqrt(98) = 9.90 long. From the place where its foot is held, the farthest point of
  // the torus is 10.05 away, on the side beyond the hole, so the tip fits only close to there.
  auto *tip = app.point({5, 4, -1}), *foot = app.point({-3, -1, 2}), *rod = app.set({tip, foot});
  app.coincident(tip, app.fixed(app.torus({}, up, 3, 1)));
  app.coincident(foot, app.fixed(app.point({3, -5, 2})));
  app.evaluate();
  const vec there = tip->at;
  // The second evaluation starts from a solution and must not leave it.
  app.evaluate();
  expect_near(tip->at, there);
  app.drag({rod}, motion::translation({0, 0, 0.2}));
  EXPECT_TRUE(app.satisfied());
}

// If the axis of the roller leaned against that of the post, however little, both would have their distance
// only where they cross.
TEST(drag, leaves_a_roller_at_its_post_where_the_hand_is_out_of_reach) {
  application app;
  // The pivot lies on the axis of the roller. Held at (2, -1, -1), it is sqrt(5) = 2.24 from the
  // axis of the post, a little more than the 1 + 1 = 2 between the axes of two touching cylinders.
  // The rod can only turn about it to stay in touch.
  auto *roller = app.cylinder({4, 2, -2}, unit(vec{-1, 0, 3}), 1), *pivot = app.point({2, 2, 4}),
       *rod = app.set({roller, pivot, app.point({4, 2, -2})});
  app.tangent(app.fixed(app.cylinder({}, up, 1)), roller);
  app.coincident(pivot, app.fixed(app.point({2, -1, -1})));
  app.evaluate();
  app.drag({rod}, motion::translation({-2, 4, -2}));
  EXPECT_TRUE(app.satisfied());
}

TEST(drag, leads_a_roller_that_leans_on_a_drum_past_it_and_back) {
  application app;
  geometry *roller = app.cylinder({5, -3, 0}, unit(vec{0, 0.01, 1}), 1),
           *rod = app.set({roller, app.point({})});
  app.tangent(app.fixed(app.cylinder({}, up, 4)), roller);
  app.evaluate();
  // Whole motions, not steps. Touching, the axes are 4 + 1 = 5 apart. The hand starts level with y
  // = -3, goes past the middle of the drum to y = 6 and comes back the same way.
  for (const double way : {1, 2, 3, 4, 5, 6, 7, 8, 9, 8, 7, 6, 5, 4, 3, 2, 1}) {
    app.drag({rod}, motion::translation({0, way, 0}));
    EXPECT_TRUE(app.satisfied()) << way;
  }
}

TEST(drag, swings_a_body_about_its_fixed_member) {
  application app;
  geometry *pivot = app.fixed(app.point({0, 0, 0})), *end = app.point({3, 0, 0}),
           *pulled = app.point({5, 0, 0});
  app.set({pivot, end});
  app.distance(end, pulled, 2);
  for (int i = 1; i <= 5; ++i) {
    // The hand is more than 5 from the pivot, and the links reach 3 + 2 = 5, so they stretch
    // towards it. With the hand at (5, 1), the end is at y = 3 * 1 / 5.1 = 0.59, above the bound
    // of 0.5.
    EXPECT_TRUE(app.drag({pulled}, motion::translation({0, 0.2 * i, 0})));
    EXPECT_GT(end->at.y, 0.1 * i);
    EXPECT_TRUE(app.satisfied());
  }
}

TEST(drag, turns_a_body_about_its_fixed_members_when_it_is_dragged_itself) {
  for (const bool is_held : {false, true}) {  // by a second one
    application app;
    geometry *axle = app.fixed(app.line({0, 0, 0}, up)), *end = app.point({3, 0, 0}),
             *door = app.set({axle, end, app.point({0, 3, 0})});
    if (is_held) app.fixed(end);
    app.drag({door}, motion::translation({0, 2, 0}));
    // With only the axle fixed, the door turns and its end goes far. With the end fixed as well,
    // nothing is free any more and it stays. One comparison checks both cases.
    EXPECT_EQ(length(end->at - vec{3, 0, 0}) < 1, is_held);
    EXPECT_TRUE(app.satisfied());
  }
}

TEST(drag, leaves_a_fixed_member_where_it_is_beside_a_contradiction) {
  application app;
  geometry *floor = app.fixed(app.plane({0, 0, 0}, up)), *edge = app.line({1, 0, 1}, {1, 0, 0}),
           *hook = app.fixed(app.point({5, 5, 5}));
  app.set({floor, edge});
  // The edge can't be both 1 and 2 from the hook. What the fixed floor says must hold all the
  // same: the edge may slide by the 0.1 that is asked, but not rise by the 0.3.
  for (const double value : {1, 2}) app.distance(edge, hook, value);
  app.drag({edge}, motion::translation({0.1, 0, 0.3}));
  expect_near(edge->at, {1.1, 0, 1});
  EXPECT_NEAR(floor->at.z, 0, 1e-6);
}

// The flatter the arc, the faster its radius grows.
TEST(drag, flattens_an_arc) {
  application app;
  const vec z{0, 0, 1};
  // The circle about (0, -3) passes through both fixed points, since 10² + 3² = 109.
  const double radius = std::sqrt(109.0);
  geometry *arc = app.circle({0, -3, 0}, z, radius), *middle = app.point({0, radius - 3, 0});
  for (const double end : {-10.0, 10.0}) app.coincident(app.fixed(app.point({end, 0, 0})), arc);
  app.coincident(arc, app.fixed(app.plane({}, z)));
  app.coincident(middle, arc);
  app.evaluate();
  // Over the chord of 20, an arc of the height h has the radius (h² + 100) / (2h): 10.6 for h = 7,
  // but 39 for the last one, h = 1.3. The motion counts from the drawn height, radius - 3, which
  // is therefore subtracted.
  for (double height = 7; height > 1.2; height -= 0.3) {
    app.drag({middle}, motion::translation({0, height - (radius - 3), 0}));
    EXPECT_NEAR(middle->at.y, height, 1e-6);
  }
}

TEST(drag, goes_on_with_another_geometry_beside_a_contradiction) {
  application app;
  geometry *floor = app.fixed(app.plane({}, up)), *first = app.point({1, 0, 2}),
           *second = app.point({4, 0, 2});
  app.distance(first, floor, 2);
  app.distance(first, second, 3);
  auto *lost = app.point({20, 0, 0}), *near = app.fixed(app.point({20, 1, 0})),
       *far = app.fixed(app.point({20, 50, 0}));
  auto *to_near = app.distance(lost, near, 1), *to_far = app.distance(lost, far, 1);
  app.evaluate();
  // The lost point should be 1 from each of two fixed points that are 49 apart. Whatever the
  // evaluation tells about these two distances has to be told after the drags as well, although
  // they lead other geometry.
  const auto statuses = [&] { return std::array{app.status(to_near), app.status(to_far)}; };
  const auto told = statuses();
  app.drag({first}, motion::translation({1, 0, 0}));
  // To drag another geometry begins a new drag. So this is the place to which the undo has to
  // return, not the one before the first drag.
  const vec there = second->at;
  app.drag({second}, motion::translation({0, 1, 0}));
  app.drag({second}, motion::translation({0, 2, 0}));
  EXPECT_NEAR(length(first->at - second->at), 3, 1e-6);
  EXPECT_EQ(statuses(), told);
  app.undo(HXL3_UNDO_TO_INITIAL);
  expect_near(second->at, there);
}

// The given side of one and the way in which they face each other tell the side of the other one.
TEST(drag, keeps_planes_on_their_asked_sides) {
  // Eight cases: the roof faces the same way as the floor or the other, lies above or below it,
  // and comes first or second in the dimension. The side is given for the floor in each of them. A
  // wrong reading would turn the roof over or take it through the floor.
  for (const double facing : {1.0, -1.0})
    for (const double above : {1.0, -1.0})
      for (const bool is_first : {true, false}) {
        application app;
        geometry *floor = app.plane({0, 0, 0}, up), *roof = app.plane({2, 1, 3 * above}, facing * up);
        app.distance(is_first ? floor : roof, is_first ? roof : floor, 3)
            ->on_side(floor, above > 0 ? HXL3_HALF_SPACE_POSITIVE : HXL3_HALF_SPACE_NEGATIVE);
        EXPECT_TRUE(app.drag({floor}, motion::translation({0, 0.1, 0})));
        EXPECT_TRUE(app.satisfied());
        expect_near(roof->along, facing * up);
      }
}

// The evaluation has turned the plates over: the sides as drawn no longer count.
TEST(drag, keeps_planes_that_were_turned_over_on_their_sides) {
  application app;
  geometry *floor = app.fixed(app.plane({0, 0, 0}, up)), *plate = app.plane({1, 2, 2}, unit({0.3, 0.1, 1})),
           *next = app.plane({3, 1, 4}, unit({-0.2, 0.3, -1})), *grip = app.point({3, 1, 6});
  app.set({next, grip});
  // The plate is drawn above the floor but asked to be below it and to face down, so the
  // evaluation takes it to z = -2. Its positive side is then the lower one, and the next plane
  // belongs at -3.5.
  app.distance(plate, floor, 2)
      ->on_side(floor, HXL3_HALF_SPACE_NEGATIVE)
      ->oriented(HXL3_SURFACE_ORIENTATION_ANTI_ALIGN);
  app.distance(plate, next, 1.5)->on_side(plate, HXL3_HALF_SPACE_POSITIVE);
  app.evaluate();
  const vec before = next->at;
  app.drag({grip}, motion::translation({0.1, 0, 0}));
  EXPECT_TRUE(app.satisfied());
  // Twice the way of the hand. A change to the other side of the plate would be a jump of 3.
  EXPECT_LT(length(next->at - before), 0.2);
}

TEST(drag, leaves_mirrored_balls_equal) {
  application app;
  geometry *ball = app.sphere({1, 0, 3}, 1), *image = app.sphere({1, 0, -3}, 1);
  app.symmetric(ball, image, app.fixed(app.plane({0, 0, 0}, up)));
  // From the image at z = -3 to the point at -6, it is 3 less the radius of 1, the 2 that is
  // asked. Where the hand wants the ball, the image would be 2.8 away, and only a radius of 0.8
  // would suit. The mirror has to keep both radii equal whatever happens.
  app.distance(image, app.fixed(app.point({1, 0, -6})), 2)->to_boundary();
  app.drag({ball}, motion::translation({0.1, 0, 0.2}));
  EXPECT_TRUE(app.satisfied());
}

TEST(drag, leaves_coincident_circles_equal) {
  application app;
  geometry *rim = app.circle({1, 0, 3}, up, 1), *edge = app.circle({1, 0, 3}, up, 1);
  app.coincident(rim, edge);
  // As drawn, the nearest point of the circle is sqrt(81 + 1) = 9.06 away instead of 8, so place
  // or radius has to change in any case. Both circles have to change alike.
  app.distance(edge, app.fixed(app.point({1, 0, -6})), 8)->to_boundary();
  app.drag({rim}, motion::translation({0.1, 0, 0.2}));
  EXPECT_TRUE(app.satisfied());
}

TEST(drag, refuses_what_is_no_rigid_motion) {
  application app;
  geometry* point = app.point({1, 2, 3});
  motion stretch;
  // Doubles x, which no rigid motion does. The other two refusals are for a call without geometry
  // and for a ray without a direction. None of the three may move the point.
  stretch.rows[0] = {2, 0, 0};
  EXPECT_FALSE(app.drag({point}, stretch));
  EXPECT_FALSE(app.drag({}, motion::translation({1, 0, 0})));
  EXPECT_FALSE(app.drag_to_ray(point, {0, 0, 0}, {0, 0, 0}));
  expect_near(point->at, {1, 2, 3});
}

// The hand also pushes the bridge into its rails.
TEST(drag, leaves_the_carriage_of_a_bridge_that_it_leads_along) {
  for (const double angle : {0.5, 1.0, 1.5, 2.0}) {
    const motion askew = motion::rotation({}, {1, 2, 3}, angle);
    const vec x = askew.turn({1, 0, 0}), y = askew.turn({0, 1, 0}), z = askew.turn(up);
    application app;
    // A line and a plane that contains it. Where two such pairs coincide, only the slide along the
    // line is left.
    const auto slide = [&app](const vec& along, const vec& normal) {
      return std::array{app.line({}, along), app.plane({}, normal)};
    };
    const auto rails = slide(x, z), shoes = slide(x, z), beam = slide(y, x), hook = slide(y, x);
    geometry* held = app.point(2 * y + z);
    app.set({shoes[0], shoes[1], beam[0], beam[1], held});
    app.set({hook[0], hook[1], app.point(y)});
    for (const int i : {0, 1}) {
      app.coincident(app.fixed(rails[i]), shoes[i]);
      app.coincident(beam[i], hook[i]);
    }
    // The hand leads the bridge 1 along x and also asks it to sink by 2, which the rails refuse.
    // The carriage could slide along the beam, but nothing asks it to, so it has to be carried
    // from the origin exactly to x.
    for (int i = 1; i <= 10; ++i) app.drag({held}, motion::translation(0.1 * i * (x - 2 * z)));
    expect_near(hook[0]->at, x);
  }
}

TEST(drag, slides_a_body_whose_only_side_is_in_its_place) {
  application app;
  geometry* bottom = app.plane({0, 0, 0}, up);
  geometry* box = app.set({bottom});
  app.coincident(bottom, app.fixed(app.plane({0, 0, 0}, up)));
  // Slid in itself, the plane has the same points as before, and the body has no other member to
  // show where it is. The point by which the plane is given has to go along even so.
  EXPECT_TRUE(app.drag({box}, motion::translation({1, 2, 0})));
  expect_near(bottom->at, {1, 2, 0});
}

// --- Mechanisms that are taken round and back, seen from above ---

// A quadratic curve: the parabola y = x² / 4.
vec nearest_on_parabola(const vec& to) {
  double x = to.x;
  // Newton's method for the x whose point is nearest to the hand. The numerator is half the
  // derivative of the squared distance, and the divisor is the derivative of that. The hands here
  // have y <= 1.5, which keeps the divisor at 0.25 or more, so there is one minimum. For the hand
  // at (2, 1), the numerator is 0 at once.
  for (int i = 0; i < 50; ++i) x -= (x - to.x + (x * x / 4 - to.y) * x / 2) / (1 + 3 * x * x / 8 - to.y / 2);
  return {x, x * x / 4, 0};
}

geometry* bar(application& app, geometry* from, geometry* to) {
  // Takes the length from the places at the time of the call, so the points have to be drawn where
  // the bar is to fit. It answers the far end, so that calls can be nested to make a chain.
  app.distance(from, to, length(to->at - from->at));
  return to;
}

// The last two links can follow it. In a drawing, links are distances between points.
TEST(drag, leaves_the_first_links_of_an_arm_also_under_a_quick_hand) {
  for (const bool is_drawing : {false, true})
    for (const int steps : {1, 2, 50}) {
      application app;
      geometry *floor = app.fixed(app.plane({}, up)), *last = app.fixed(app.point({}));
      std::vector<geometry*> joints;
      for (const vec& at : {vec{1, 1, 0}, vec{2, 0, 0}, vec{3, 1, 0}, vec{4, 0, 0}, vec{5, 1, 0}}) {
        geometry* end = app.point(at);
        if (is_drawing) {
          app.coincident(bar(app, last, end), floor);
        } else {
          // Each link gets a pin of its own where the last one ends. The pin makes the joint, and
          // the side keeps the link flat on the floor.
          geometry *pin = app.point(last->at), *side = app.plane({}, up);
          app.set({pin, side, end});
          app.coincident(last, pin);
          app.coincident(side, floor);
        }
        joints.push_back(last = end);
      }
      // The hand goes from (5, 1) to (2, -1). That is sqrt(5) = 2.24 from the third joint at (3,
      // 1), and the last two links reach 2.83. So the first three have no reason to move, even if
      // the hand takes its whole way in one step.
      for (int i = 0; i <= steps; ++i)
        app.drag_to_ray(last, {5 - 3.0 * i / steps, 1 - 2.0 * i / steps, 0}, up);
      expect_near(last->at, {2, -1, 0});
      expect_near(joints[2]->at, {3, 1, 0});
    }
}

struct mechanism {
  const char* name;
  geometry* (*make)(application&);  // answers what is dragged
  vec (*nearest)(const vec& hand);  // where it must be then
};

const mechanism mechanisms[] = {
    {"a point on a line",
     [](application& app) {
       geometry* point = app.point({2, 1, 0});
       app.coincident(point, app.fixed(app.line({0, 0, 0}, unit({2, 1, 0}))));
       return point;
     },
     [](const vec& hand) {
       return dot(hand, vec{2, 1, 0}) / 5 * vec{2, 1, 0};
     }},
    {"a point on a spline",
     [](application& app) {
       geometry* point = app.point({2, 1, 0});
       // These control points give x = 8t - 4 and y = 4(2t - 1)², hence y = x² / 4. The point
       // starts at t = 0.75, which is (2, 1).
       app.coincident(point,
                      app.fixed(app.spline({.degree = 2, .points = {{-4, 4, 0}, {0, -4, 0}, {4, 4, 0}}})));
       return point;
     },
     nearest_on_parabola},
    {"a crank that turns a rocker",
     [](application& app) {
       geometry *crank = app.point({2, 1, 0}), *rocker = app.point({7, 4, 0}), *floor = app.plane({}, up);
       app.coincident(crank, app.fixed(floor));
       app.coincident(rocker, floor);
       bar(app, app.fixed(app.point({0, 0, 0})), crank);
       // The inner bar couples crank and rocker, the outer one holds the rocker to its bearing at
       // (8, 0). As long as the rocker can follow, the crank is bound only to its circle with the
       // radius sqrt(5).
       bar(app, app.fixed(app.point({8, 0, 0})), bar(app, crank, rocker));
       return crank;
     },
     [](const vec& hand) { return std::sqrt(5.0) * unit(hand); }},
    {"a slider that turns a crank",
     [](application& app) {
       geometry *slider = app.point({2, 1, 0}), *crank = app.point({-2, 2, 0}), *floor = app.plane({}, up);
       app.coincident(slider, app.fixed(app.line({0, 1, 0}, {1, 0, 0})));
       app.coincident(crank, app.fixed(floor));
       bar(app, app.fixed(app.point({-2, 1, 0})), bar(app, slider, crank));
       return slider;
     },
     [](const vec& hand) {
       const double rod = std::sqrt(17.0);
       // The bearing of the crank is at x = -2 and the crank is 1 long, so the slider can be from
       // rod - 1 to rod + 1 away from it: between x = 1.12 and x = 3.12. The hand goes down to x =
       // 1 and so leads the crank into a dead centre as well.
       return vec{std::clamp(hand.x, rod - 3, rod - 1), 1, 0};
     }},
    {"a body that a hinge and a slide hold to a crank",
     [](application& app) {
       geometry *axle = app.line({0, 0, 0}, up), *face = app.plane({0, 0, 0}, up),
                *pins[] = {app.line({1, 1, 0}, up), app.line({1, 1, 0}, up)},
                *rails[] = {app.line({1, 0, 0}, {1, 0, 0}), app.line({1, 0, 0}, {1, 0, 0})},
                *handle = app.point({2, 1, 0});
       app.set({axle, face, pins[0], rails[0]});
       app.set({pins[1], rails[1], handle});
       app.coincident(axle, app.fixed(app.line({0, 0, 0}, up)));
       app.coincident(face, app.fixed(app.plane({0, 0, 0}, up)));
       // The shared pin would let the second body turn about it and slide along it. The shared
       // rail, which passes the pin at a distance of 1, takes both. So the two bodies turn about
       // the axle like one.
       app.coincident(pins[0], pins[1]);
       app.coincident(rails[0], rails[1]);
       return handle;
     },
     [](const vec& hand) { return std::sqrt(5.0) * unit(hand); }},
    {"a platform on six legs",
     [](application& app) {
       geometry *platform = app.set({}), *handle = app.point({2, 1, 0});
       app.move_to_set(handle, platform);
       for (int i = 0; i < 6; ++i) {
         // The integer division pairs the legs: i / 2 * 2 is 0, 0, 2, 2, 4, 4, so the feet stand
         // at 0, 18, 120, 138, 240 and 258 degrees. The heads are 0.9 ahead of them or 0.3 behind,
         // in turn. Six lengths take the six freedoms of the platform, so it has to stay wherever
         // the hand goes.
         const double foot = std::numbers::pi * (i / 2 * 2 + 0.3 * (i % 2)) / 3,
                      head = foot + 0.9 - 1.2 * (i % 2);
         geometry* joint = app.point({2 * std::cos(head), 2 * std::sin(head), 0});
         bar(app, app.fixed(app.point({4 * std::cos(foot), 4 * std::sin(foot), -5})), joint);
         app.move_to_set(joint, platform);
       }
       return handle;
     },
     [](const vec&) {
       return vec{2, 1, 0};
     }},
};

TEST(drag, takes_mechanisms_to_the_nearest_place_and_back) {
  constexpr int steps = 40;
  for (const mechanism& each : mechanisms)
    for (const HXL3_drag_mode mode : {HXL3_DRAG_MINIMUM_MOVE, HXL3_DRAG_MAXIMUM_MOVE, HXL3_DRAG_RELAXATION}) {
      SCOPED_TRACE(each.name);
      application app;
      geometry* dragged = each.make(app);
      for (int i = 0; i <= steps; ++i) {
        const double angle = 2 * std::numbers::pi * i / steps;
        // A figure of eight that begins and ends at (2, 1), where each mechanism has its dragged
        // point. After a quarter of the way, the hand is at (1, 1). It keeps to x >= 1, so the
        // direction from the origin to it is defined throughout.
        const vec hand = {2 - std::sin(angle), 1 + 0.5 * std::sin(2 * angle), 0};
        // Stops at the first failure, since the later steps would start from a wrong place.
        ASSERT_TRUE(app.drag_to_ray(dragged, hand, up, mode));
        ASSERT_TRUE(app.satisfied());
        const vec seen = {dragged->at.x, dragged->at.y, 0};
        expect_near(seen, each.nearest(hand), 1e-4);
      }
    }
}

TEST(drag, takes_several_along_parallel_rays) {
  application app;
  geometry *first = app.point({0, 0, 0}), *second = app.point({3, 0, 1}), *hung = app.point({3, 2, 1});
  app.distance(second, hung, 2);
  HXL3_g_node* const nodes[] = {app.node(first), app.node(second)};
  for (int i = 0; i <= 10; ++i) {
    // One ray leads both points. It passes the first one, and the second keeps its offset of 3
    // beside it. The 7 only tells at which height the upright ray is given, so it has no effect on
    // the result.
    const double at[] = {0, 0.2 * i, 7}, along[] = {0, 0, 1};
    HXL3_drag_result result;
    HXL3_dynamic_evaluate_ray2(app.system(), 2, nodes, at, along, &result, HXL3_DRAG_MINIMUM_MOVE,
                               HXL3_DRAG_SPECIFIC);
    EXPECT_EQ(result, HXL3_DRAG_SUCCEEDED);
    expect_near(first->at, {0, 0.2 * i, 0});
    expect_near(second->at, {3, 0.2 * i, 1});
    EXPECT_TRUE(app.satisfied());
  }
}

TEST(drag, moves_nothing_along_the_line_of_sight) {
  application app;
  const vec at{1, -2, 3}, sight = unit(vec{-1, 3, 4});
  geometry *point = app.point(at), *line = app.line(at, {2, 1, 0});
  for (geometry* dragged : {point, line}) {
    EXPECT_TRUE(app.drag_to_ray(dragged, {4, 1, -2}, sight));
    const vec moved = dragged->at - at;
    EXPECT_GT(length(moved), 1);
    // A ray says nothing about the place along itself, so that must not change: the way is square
    // to the line of sight. For the point at (1, -2, 3), the ray through (4, 1, -2) is about 6
    // away.
    EXPECT_NEAR(dot(moved, sight), 0, 1e-9);
  }
}

TEST(drag, turns_a_body_about_an_axis_that_stays) {
  using maker = geometry* (*)(application&);
  // Four kinds of geometry that have the same axis, upright through (1, 0, 0). Each is dragged
  // together with the arm by a turn about just this axis.
  constexpr maker makers[] = {
      [](application& app) {
        return app.line({1, 0, 0}, up);
      },
      [](application& app) {
        return app.cone({1, 0, 0}, up, 1, 0.5);
      },
      [](application& app) {
        return app.torus({1, 0, 0}, up, 3, 1);
      },
      [](application& app) {
        return app.ellipse({1, 0, 0}, up, {1, 0, 0}, 3, 1);
      },
  };
  for (const maker make_axis : makers) {
    application app;
    geometry *axis = make_axis(app), *arm = app.line({3, 0, 0}, {1, 0, 0});
    app.perpendicular(axis, arm);
    HXL3_g_node* const nodes[] = {app.node(arm), app.node(axis)};
    for (int i = 1; i <= 10; ++i) {
      const motion by = motion::rotation({1, 0, 0}, up, 0.1 * i);
      double matrix[4][4] = {};
      matrix[3][3] = 1;
      for (int k = 0; k < 3; ++k) {
        const vec& row = by.rows[k];
        const double shift[] = {by.shift.x, by.shift.y, by.shift.z};
        // The shift goes into the fourth column, and the last row stays 0, 0, 0, 1.
        std::ranges::copy(std::array{row.x, row.y, row.z, shift[k]}, matrix[k]);
      }
      HXL3_drag_result result;
      HXL3_dynamic_evaluate(app.system(), 2, nodes, matrix, &result, HXL3_DT_AXIAL_ROTATION,
                            HXL3_DRAG_MINIMUM_MOVE, HXL3_DRAG_SPECIFIC);
      EXPECT_EQ(result, HXL3_DRAG_SUCCEEDED);
      expect_near(arm->along, {std::cos(0.1 * i), std::sin(0.1 * i), 0});
      // The axis is among the dragged nodes, but the turn leads it into itself, so it must not
      // have been moved even once.
      EXPECT_EQ(axis->n_moves, 0);
    }
  }
}

TEST(drag, widens_a_circle_that_has_any_radius_but_not_the_dragged_one) {
  application app;
  geometry *rim = app.point({2, 0, 0}), *circle = app.circle({0, 0, 0}, up, 2),
           *axis = app.fixed(app.line({0, 0, 0}, up)), *floor = app.fixed(app.plane({0, 0, 0}, up));
  app.coincident(rim, circle);
  app.concentric(circle, axis);
  app.coincident(circle, floor);
  for (const double reach : {2.5, 3.5, 2.0}) {
    // The reach is absolute, while the motion counts from x = 2. The centre is held on the axis,
    // so the circle can follow its point only by its radius: 2.5, 3.5 and back to 2.
    EXPECT_TRUE(app.drag({rim}, motion::translation({reach - 2, 0, 0})));
    expect_near(rim->at, {reach, 0, 0});
    EXPECT_NEAR(circle->radius, reach, 1e-6);
  }
  // Now the hand pulls at the circle itself. Its centre can't leave the axis, and it must not grow
  // to 3 to meet the hand.
  EXPECT_TRUE(app.drag_to_ray(circle, {3, 0, 0}, up));
  EXPECT_NEAR(circle->radius, 2, 1e-6);
  EXPECT_TRUE(app.satisfied());
}

TEST(drag, turns_a_belt_about_its_wheel_which_keeps_its_size) {
  application app;
  geometry *table = app.fixed(app.plane({}, up)), *wheel = app.circle({}, up, 2),
           *belt = app.line({0, 2, 0}, {1, 0, 0}), *held = app.point({5, 2, 0});
  app.coincident(wheel, table);
  app.coincident(belt, table);
  app.concentric(wheel, app.fixed(app.point({})));
  app.tangent(belt, wheel);
  app.coincident(held, belt);
  // The point goes from (5, 2) to (5, 3). If the belt just rose with it, the wheel would have to
  // grow to 3. The belt can also turn about the wheel, which leaves the radius at exactly 2,
  // although no dimension gives it.
  EXPECT_TRUE(app.drag({held}, motion::translation({0, 1, 0})));
  expect_near(held->at, {5, 3, 0});
  EXPECT_EQ(wheel->radius, 2);
  EXPECT_TRUE(app.satisfied());
}

TEST(drag, leaves_a_circle_its_size_where_the_hand_is_out_of_reach) {
  application app;
  geometry *table = app.fixed(app.plane({}, up)), *drum = app.fixed(app.circle({}, up, 2)),
           *wheel = app.circle({3, 0, 0}, up, 1), *axle = app.point({3, 0, 0});
  app.coincident(wheel, table);
  app.tangent(wheel, drum);
  app.concentric(axle, wheel);
  // The hand wants the axle 1.5 from the centre of the drum. There, a wheel would touch the drum
  // only with a radius of 0.5 from inside or of 3.5 around it. The wheel has to keep its size
  // instead, though no dimension gives it, and the hand isn't reached.
  EXPECT_TRUE(app.drag({axle}, motion::translation({-1.5, 0, 0})));
  EXPECT_EQ(wheel->radius, 1);
  EXPECT_TRUE(app.satisfied());
}

TEST(drag, satisfies_a_value_that_changes_on_the_way) {
  application app;
  geometry* point = app.point({3, 4, 0});
  in_memory::dimension* distance = app.distance(point, app.fixed(app.point({0, 0, 0})), 5);
  app.distance(point, app.fixed(app.point({6, 0, 0})), 5);
  // Both distances are 5, so the point goes on a circle with the radius 4 in the plane x = 3. With
  // 6 for the first distance, that circle moves to x = 47 / 12 = 3.92, and the drag has to go on
  // there.
  EXPECT_TRUE(app.drag({point}, motion::translation({0, 0, 0.1})));
  EXPECT_TRUE(app.drag({point}, motion::translation({0, 0, 0.2})));
  distance->value = 6;
  EXPECT_TRUE(app.drag({point}, motion::translation({0, 0, 0.3})));
  EXPECT_TRUE(app.satisfied());
  const vec before = point->at;
  // The centres are 6 apart, so a sphere of 20 about one contains the whole sphere of 5 about the
  // other. No point lies on both, and the call has to fail without moving anything.
  distance->value = 20;  // out of reach
  EXPECT_FALSE(app.drag({point}, motion::translation({0, 0, 0.4})));
  expect_near(point->at, before);
}

TEST(drag, can_undo_a_call_that_failed_and_nothing_else) {
  application app;
  geometry *side = app.plane({0, 0, 1}, up), *hand = app.point({0, 0, 5});
  app.coincident(side, app.fixed(app.plane({0, 0, 0}, up)));
  app.evaluate();
  for (const double x : {0, 1}) {
    EXPECT_TRUE(app.drag({hand}, motion::translation({x, 0, 0})));
    EXPECT_FALSE(app.drag_to_ray(side, {0, 0, 0}, up));  // surfaces don't follow a ray
    // The failed call counts as a step of its own. Taking it back must keep what the call before
    // it did to the hand, and also what the evaluation did to the side, which was drawn at z = 1.
    app.undo(HXL3_UNDO_TO_PREVIOUS);
    expect_near(side->at, {0, 0, 0});
    expect_near(hand->at, {x, 0, 5});
  }
}

// It would need several steps, and each one is undone.
TEST(drag, goes_to_the_hand_at_once_where_the_application_undoes_what_does_not_arrive) {
  application app;
  geometry* point = app.point({});
  app.coincident(point, app.fixed(app.line({}, {1, 0, 0})));
  // With HXL3_DRAG_SPECIFIC, the answer is whether the point got to the hand.
  const auto drag_to = [&](const vec& hand) {
    return app.drag_to_ray(point, hand, up, HXL3_DRAG_MINIMUM_MOVE, HXL3_DRAG_SPECIFIC);
  };
  for (int i = 0; i <= 20; ++i) EXPECT_TRUE(drag_to({0.1 * i, 0, 0}));
  for (int i = 19; i > 0; --i) {
    // The hand now leaves the line, by 0.95 at i = 19, so no place on the line counts as arrival.
    // The undo brings the point back to x = 2 each time, and the call after the loop has to take
    // the whole way to the origin at once.
    EXPECT_FALSE(drag_to({0.1 * i, 0.05 * i, 0}));
    app.undo(HXL3_UNDO_TO_PREVIOUS);
  }
  EXPECT_TRUE(drag_to({}));
  expect_near(point->at, {});
}

TEST(drag, stretches_an_arm_that_is_too_short) {
  application app;
  geometry *shoulder = app.fixed(app.point({0, 0, 0})), *elbow = app.point({3, 1, 0}),
           *hand = app.point({5, 0, 0});
  app.distance(shoulder, elbow, std::sqrt(10.0));
  app.distance(elbow, hand, std::sqrt(5.0));
  const double reach = std::sqrt(10.0) + std::sqrt(5.0);
  for (int i = 0; i <= 20; ++i) {
    const vec there = {5.0 + 0.25 * i, 0.2 * i, 0};
    EXPECT_TRUE(app.drag_to_ray(hand, there, up));
    EXPECT_TRUE(app.satisfied());
    // The arm reaches 5.40. The hand is 5.25 away at i = 1 and 5.51 at i = 2. From then on, the
    // arm is stretched and points to where the ray passes.
    expect_near({hand->at.x, hand->at.y, 0}, length(there) < reach ? there : reach * unit(there), 1e-4);
  }
}

// The line of sight is nearly parallel to the floor and meets it far away.
TEST(drag, takes_a_point_over_a_floor_that_is_hardly_seen) {
  application app;
  geometry* point = app.point({1, 0, 0});
  app.coincident(point, app.fixed(app.plane({0, 0, 0}, up)));
  for (int i = 0; i <= 10; ++i) {
    const double height = 0.01 * i;
    EXPECT_TRUE(app.drag_to_ray(point, {1, 0.1 * i, height}, unit({1, 0, -0.02})));
    // The line of sight falls by 0.02 for each 1 along x. So a ray that starts at the height h
    // meets the floor 50h farther on: at x = 6 for h = 0.1. A rise of the hand by only 0.01 takes
    // the point 0.5 along.
    expect_near(point->at, {1 + 50 * height, 0.1 * i, 0});
  }
}

// Slid along its rail, the wedge would go 1,000 times as far as the hand, or 20 times.
TEST(drag, tilts_a_flat_wedge_rather_than_sliding_it_far_off) {
  for (const double slope : {1e-3, 0.05}) {
    application app;
    geometry *rail = app.fixed(app.line({0, 0, 0}, {1, 0, 0})), *shoe = app.point({0, 0, 0}),
             *top = app.plane({0, 0, 0}, unit({-slope, 0, 1})), *ball = app.point({3, 0, 3 * slope});
    app.set({shoe, top});
    app.coincident(shoe, rail);
    app.coincident(ball, top);
    for (int i = 1; i <= 5; ++i) {
      const double before = shoe->at.x;
      app.drag({ball}, motion::translation({0, 0, 0.01 * i}));
      // To raise the ball by 0.01, a slide would need 0.01 / slope, which is 10 or 0.2. A turn
      // about the shoe needs an angle of just 0.01 / 3. The bound of 0.1 for each step tells the
      // two apart.
      EXPECT_NEAR(shoe->at.x, before, 0.1);
      expect_near(ball->at, {3, 0, 3 * slope + 0.01 * i});
    }
    EXPECT_TRUE(app.satisfied());
  }
}

// A box that is pulled up from the floor strains only the constraint there.
TEST(drag, leaves_others_that_are_far_away) {
  application app;
  geometry *floor = app.fixed(app.plane({0, 0, 0}, up)), *last = nullptr, *first = nullptr;
  for (int i = 0; i < 50; ++i) {
    const double side = i % 2 ? 0.5 : -0.5;
    // The sign of the side changes with i, so the far point of a box, at (i + 1, -side), is the
    // near point of the next one. This makes a zigzag chain of 50 links that can bend at each
    // joint.
    geometry *from = app.point({1.0 * i, side, 0}), *to = app.point({i + 1.0, -side, 0}),
             *bottom = app.plane({1.0 * i, 0, 0}, up), *box = app.set({from, to, bottom});
    app.coincident(bottom, floor);
    if (last) app.coincident(last, from);
    if (!first) first = box;
    last = to;
  }
  const vec before = last->at;
  for (int i = 1; i <= 10; ++i) {
    EXPECT_TRUE(app.drag({first}, motion::translation({0.1 * i, 0, 0.1 * i})));
    EXPECT_TRUE(app.satisfied());
  }
  // Compared exactly: the far end of the chain must not change even by rounding. The pull upwards
  // can't be followed, since the floor holds the box.
  EXPECT_EQ(last->at, before);
}

TEST(drag, moves_only_bodies_that_have_to_make_way_or_all_in_relaxation) {
  for (const HXL3_drag_mode mode : {HXL3_DRAG_MINIMUM_MOVE, HXL3_DRAG_RELAXATION}) {
    application app;
    std::vector<geometry*> joints{app.fixed(app.point({0, 0, 0}))};
    for (int i = 1; i < 6; ++i)
      joints.push_back(bar(app, joints.back(), app.point({1.0 * i, 0.4 * (i % 2), 0})));
    const vec hand = joints[5]->at + vec{-0.02, 0.05, 0}, before = joints[3]->at;
    EXPECT_TRUE(app.drag_to_ray(joints[5], hand, up, mode));
    EXPECT_TRUE(app.satisfied());
    expect_near(joints[5]->at - dot(joints[5]->at, up) * up, hand);
    // The last two links can follow the short way of the hand. So with minimum move, the third
    // joint has to be in its very place, compared exactly. In relaxation, it has to give way
    // together with the others.
    EXPECT_EQ(joints[3]->at == before, mode == HXL3_DRAG_MINIMUM_MOVE);
  }
}

TEST(drag, shifts_a_part_without_turning_it_where_its_arm_can_bend) {
  application app;
  geometry *elbow = app.point({2, 1, 0}), *foot = app.point({4, 0, 0}), *head = app.point({4, 0, 3});
  bar(app, bar(app, app.fixed(app.point({0, 0, 0})), elbow), foot);
  app.set({foot, head});
  for (int i = 1; i <= 5; ++i) {
    // The last motion takes the foot to (3.5, 0.5, 0.5), which is 3.57 from the origin. The two
    // bars reach 4.47, so they can bend for the whole way, and the part needs no turn: both its
    // points have to be shifted alike.
    const vec by = 0.1 * i * vec{-1, 1, 1};
    EXPECT_TRUE(app.drag({head}, motion::translation(by)));
    expect_near(head->at, vec{4, 0, 3} + by);
    expect_near(foot->at, vec{4, 0, 0} + by);
  }
}

// In reach, the arm has freedoms left while the hand holds its last joint; out of reach, it has none.
TEST(drag, leads_an_arm_back_the_way_it_came) {
  for (const HXL3_drag_mode mode : {HXL3_DRAG_MINIMUM_MOVE, HXL3_DRAG_MAXIMUM_MOVE, HXL3_DRAG_RELAXATION}) {
    application app;
    const vec places[] = {{0, 0, 0}, {1, 1, 0}, {2, 0, 1}, {3, 1, 0}, {4, 0, 0}};
    std::vector<geometry*> joints{app.fixed(app.point(places[0]))};
    for (int i = 1; i < 5; ++i) joints.push_back(bar(app, joints.back(), app.point(places[i])));
    constexpr int steps = 50;
    for (int i = 0; i <= 2 * steps; ++i) {
      // Out by 5 and back on the same path. The links add up to 6.29 and the hand goes out to x =
      // 9, so the arm is stretched for more than half of the way. It then has to fold up as it
      // was, though other shapes would reach the same places.
      const double way = 5.0 * std::min(i, 2 * steps - i) / steps;
      EXPECT_TRUE(app.drag_to_ray(joints[4], {4 + way, 2 * std::sin(way), 0}, up, mode));
      EXPECT_TRUE(app.satisfied());
    }
    for (int i = 1; i < 5; ++i) expect_near(joints[i]->at, places[i]);
  }
}

// The arm has freedoms left while the hand holds its last joint: each round could end in another
// configuration. On the way back, no joint is much faster than the hand.
TEST(drag, slides_an_arm_home_that_is_led_round_a_circle) {
  constexpr double step = 2 * std::numbers::pi / 60;
  for (const bool is_pulled_along_view : {false, true}) {
    application app;
    const vec places[] = {{0, 0, 0}, {1, 1, 0}, {2, 0, 1}, {3, 1, 0}, {4, 0, 0}};
    std::vector<geometry*> joints{app.fixed(app.point(places[0]))};
    for (int i = 1; i < 5; ++i) joints.push_back(bar(app, joints.back(), app.point(places[i])));
    for (int i = 0; i <= 60; ++i) {
      // A circle with the radius 1.5 from the drawn place towards the shoulder and back: the last
      // joint goes between x = 4 and x = 1, in reach of the arm throughout.
      const vec by = {1.5 * std::cos(i * step) - 1.5, 1.5 * std::sin(i * step), 0};
      std::vector<vec> before;
      for (const geometry* joint : joints) before.push_back(joint->at);
      if (is_pulled_along_view)
        app.drag_to_ray(joints[4], places[4] + by, up);
      else
        app.drag({joints[4]}, motion::translation(by));
      EXPECT_TRUE(app.satisfied());
      // The hand goes 1.5 * step = 0.16 at a time. A joint may go twice as far, so a jump into
      // another shape of the arm is caught in the step in which it happens.
      for (int k = 1; k < 5; ++k) expect_near(joints[k]->at, before[k], 2 * 1.5 * step);
    }
    for (int i = 1; i < 5; ++i) expect_near(joints[i]->at, places[i]);
  }
}

// The hand takes long steps round a circle that lies partly out of reach.
TEST(drag, brings_an_arm_home_that_is_led_round_in_long_steps) {
  constexpr double radius = 2.8;
  const vec places[] = {{2, -1.6, 0}, {4.7, -1, 0}};
  for (const double start : {5.4, 5.7, 6.0, 6.2}) {
    application app;
    geometry *elbow = app.point(places[0]), *held = app.point(places[1]),
             *sheet = app.fixed(app.plane({}, up));
    for (geometry* joint : {elbow, held}) app.coincident(joint, sheet);
    bar(app, bar(app, app.fixed(app.point({0, 0, 0})), elbow), held);
    for (int i = 0; i <= 12; ++i) {
      // Twelve steps of 30 degrees close the circle for each start. A step is 1.45 long, more than
      // half of a link, and the links reach 5.33 when stretched. The elbow still has to come home
      // to the side on which it was drawn.
      const double angle = start + std::numbers::pi * i / 6;
      const vec by = {std::cos(angle) - std::cos(start), std::sin(angle) - std::sin(start), 0};
      app.drag_to_ray(held, places[1] + radius * by, up);
    }
    expect_near(elbow->at, places[0]);
    EXPECT_TRUE(was_solved_by(app, "drag: continuation"));
  }
}

// The hand holds the part far from the ball on which it leans. So the part swings farther than the hand goes.
TEST(drag, leads_a_part_round_that_can_turn_about_the_hand) {
  for (const double start : {0.0, 1.0, 3.0, 5.0}) {
    application app;
    geometry *foot = app.point({0, 0, 4}), *tip = app.point({3, 0, 4}), *part = app.set({foot, tip});
    app.coincident(foot, app.fixed(app.sphere({}, 4)));
    for (int i = 0; i <= 48; ++i) {
      const double angle = start + 2 * std::numbers::pi * i / 48;
      const vec by = {0, std::cos(angle) - std::cos(start), std::sin(angle) - std::sin(start)};
      const vec foot_before = foot->at, tip_before = tip->at;
      // The view is along x, so the hand leads the part in y and z only, on a circle with the
      // radius 1. It goes 0.13 a step. The bound of 0.6 for both ends leaves room for the wider
      // swing of the part, but not for a sudden turn about the hand.
      EXPECT_TRUE(app.drag_to_ray(part, vec{0, 1, 0} + by, {1, 0, 0}));
      expect_near(foot->at, foot_before, 0.6);
      expect_near(tip->at, tip_before, 0.6);
    }
  }
}

struct boom {
  geometry *body, *pin, *tip;
};
// Two hinges in a row: the turntable turns about z, and the boom turns about a level line that the
// turntable carries. Together they let the tip go over a sphere about the origin. Seen from above,
// a place of the tip has two solutions: the turntable facing one way, or turned by half with the
// boom swung over the top.
boom boom_on_a_turntable(application& app, const vec& tip) {
  const vec along = {0, 1, 0};
  geometry *axle = app.line({}, up), *base = app.plane({}, up), *hinge = app.line({}, along),
           *side = app.plane({}, along), *pin = app.line({}, along), *cheek = app.plane({}, along),
           *end = app.point(tip);
  app.set({axle, base, hinge, side});
  app.coincident(axle, app.fixed(app.line({}, up)));
  app.coincident(base, app.fixed(app.plane({}, up)));
  app.coincident(hinge, pin);
  app.coincident(side, cheek);
  return {app.set({pin, cheek, end}), pin, end};
}

// Led over the top and round, the boom ends on the other solution branch, with the turntable turned by half.
TEST(drag, leaves_a_boom_on_its_other_branch) {
  application app;
  const auto [body, pin, tip] = boom_on_a_turntable(app, {500, 0, 866});
  // Takes hold of the boom at its tip, which is 1000 from the hinge.
  app.drag_to_ray(body, tip->at, up);
  for (int i = 1; i <= 80; ++i) {
    const double angle = std::numbers::pi * std::max(0, i - 40) / 40;
    const vec before = pin->along, round = {-500 * std::cos(angle), 500 * std::sin(angle), 0};
    // Up to i = 39, the hand goes straight over the middle, from x = 475 to x = -475. Then it goes
    // half round, from (-500, 0) back to (500, 0). Only the second part turns the turntable.
    // Between two steps its hinge line may turn by about 26 degrees at most, so a flip to the
    // first branch would be caught.
    app.drag_to_ray(body, i < 40 ? vec{500 - 25.0 * i, 0, 0} : round, up);
    EXPECT_GT(dot(pin->along, before), 0.9);
  }
}

// Rounding makes the axes lean, and more so in a small model.
TEST(drag, keeps_a_small_boom_under_the_hand) {
  application app;
  const vec start = {0.05, 0, 0.06};
  const auto [body, pin, tip] = boom_on_a_turntable(app, start);
  for (int i = 0; i <= 48; ++i) {
    const double angle = 2 * std::numbers::pi * i / 48;
    // A circle with the radius 0.02 about (0.03, 0). It comes within 0.01 of the axis of the
    // turntable but doesn't go round it, and the boom of 0.078 reaches all of it.
    const vec hand = start + 0.02 * vec{std::cos(angle) - 1, std::sin(angle), 0};
    app.drag_to_ray(body, hand, up);
    expect_near({tip->at.x, tip->at.y, 0}, {hand.x, hand.y, 0});
  }
}

TEST(drag, leaves_the_neighbours_of_a_block_that_slides_back_between_them) {
  application app;
  geometry *floor = app.fixed(app.plane({}, up)), *last = nullptr;
  std::vector<geometry*> blocks, corners;
  for (const double at : {-4.0, 0.0, 4.0}) {
    geometry *bottom = app.plane({at, 0, 0}, up), *left = app.plane({at - 2, 0, 0}, {1, 0, 0}),
             *right = app.plane({at + 2, 0, 0}, {1, 0, 0});
    corners.push_back(app.point({at - 2, 1, 2}));
    blocks.push_back(app.set({bottom, left, right, corners.back()}));
    app.coincident(bottom, floor);
    // The blocks are 4 wide and stand 4 apart, so the right side of one is where the left side of
    // the next one is. The shared planes hold them together along x but let each slide along y.
    if (last) app.coincident(last, left);
    last = right;
  }
  for (int i = 0; i <= 48; ++i) {
    // The hand takes the middle block by its corner at (-2, 1) and leads it 3 along y and back.
    // The undo at i = 12 takes back a single step, and the drag goes on after it. The neighbours
    // could slide along y as well, but have to stay in each step.
    app.drag_to_ray(blocks[1], {-2, 1 + std::min(i, 48 - i) / 8.0, 0}, up);
    if (i == 12) app.undo(HXL3_UNDO_TO_PREVIOUS);
    expect_near(corners[0]->at, {-6, 1, 2});
    expect_near(corners[2]->at, {2, 1, 2});
  }
}

// Beyond the middle, the minimum of the gap ends and another one begins. The crank goes there over a few
// steps.
TEST(drag, leads_a_crank_round_that_is_pulled_through_its_middle) {
  for (const double beside : {0.1, 1e-3})
    for (const bool is_by_ray : {false, true}) {
      application app;
      geometry* pin = app.point({2, 0, 0});
      app.coincident(pin, app.fixed(app.plane({}, up)));
      bar(app, app.fixed(app.point({0, 0, 0})), pin);
      vec last = pin->at;
      // When the hand passes the middle only 1e-3 beside it, its direction turns by nearly 180
      // degrees within two steps. The pin may go only 0.5 a step, so its half circle of 6.28 takes
      // at least 13 of the 20 steps that are left.
      for (int i = 1; i <= 40; ++i) {
        const vec hand{2 - 0.1 * i, beside, 0};
        if (is_by_ray)
          app.drag_to_ray(pin, hand, up);
        else
          app.drag({pin}, motion::translation(hand - vec{2, 0, 0}));
        expect_near(pin->at, last, 0.5);
        last = pin->at;
      }
      expect_near(pin->at, 2 * unit(vec{-2, beside, 0}), 1e-4);
    }
}

// The hand begins close to the shoulder, where the folded arm is near its dead centre: it has to swing far.
TEST(drag, swings_a_folded_arm_as_far_as_the_hand_needs) {
  application app;
  const vec elbow{-0.3, -4, 0}, start{0.1, -1.1, 0};
  geometry *shoulder = app.line({}, up), *upper_end = app.line(elbow, up), *lower_end = app.line(elbow, up),
           *wrist = app.point(start), *floor = app.fixed(app.plane({}, up));
  // Each link is a body of two upright lines, or a line and a point, with a side that keeps it
  // flat on the floor.
  for (const auto& [first, second] : {std::pair{shoulder, upper_end}, std::pair{lower_end, wrist}}) {
    geometry* const side = app.plane({}, up);
    app.set({first, second, side});
    app.coincident(side, floor);
  }
  app.coincident(shoulder, app.fixed(app.line({}, up)));
  app.coincident(upper_end, lower_end);
  for (int i = 0; i <= 20; ++i) {
    // The links are 4.01 and 2.93 long, so the wrist can't come closer to the shoulder than 1.08,
    // and it starts at 1.10. Even the first step of 0.42 outwards needs a large turn. The hand
    // goes on to (-2.9, -4.1) and back, and the elbow has to end where it was drawn.
    const vec hand = start - 0.3 * std::min(i, 20 - i) * vec{1, 1, 0};
    app.drag_to_ray(wrist, hand, up);
    expect_near(wrist->at, hand);
  }
  expect_near(upper_end->at, elbow);
}

struct welded_row {
  std::vector<geometry*> marks;
  in_memory::dimension* gap;  // in its middle
};

welded_row girder_of_bars(application& app) {
  welded_row made{};
  geometry* const floor = app.fixed(app.plane({}, up));
  for (int i = 0; i < 60; ++i) {
    geometry* const joint = app.point({0.5 * i, i % 2 ? 0.8 : 0.0, 0});
    app.coincident(joint, floor);
    // Each joint gets bars to the last two before it, the second joint to one. That makes 1 + 2 *
    // 58 = 117 bars for 60 joints, the 2 * 60 - 3 that make them just rigid in the plane of the
    // floor.
    for (int k = 1; k <= std::min(i, 2); ++k) {
      geometry* const before = made.marks[i - k];
      in_memory::dimension* const length_of_bar = app.distance(before, joint, length(joint->at - before->at));
      // This is set for k = 1 and again for k = 2, so the bar between joints 28 and 30 is the one
      // that is kept.
      if (i == 30) made.gap = length_of_bar;
    }
    made.marks.push_back(joint);
  }
  // Leaves the turn about the origin as the only freedom of the girder.
  app.coincident(made.marks.front(), app.fixed(app.point({})));
  return made;
}

welded_row row_of_blocks(application& app) {
  welded_row made{};
  std::array<geometry*, 3> last{};
  for (int i = 0; i < 30; ++i) {
    const vec at{1.0 * i, 0, 0};
    const std::array<geometry*, 3> sides{app.plane(at, {1, 0, 0}), app.plane(at, {0, 1, 0}),
                                         app.plane(at, up)};
    geometry* const hinge = app.line(at, up);
    made.marks.push_back(app.point(at));
    app.set({sides[0], sides[1], sides[2], hinge, made.marks.back()});
    if (i == 0) {
      app.coincident(hinge, app.fixed(app.line({}, up)));
      app.coincident(sides[2], app.fixed(app.plane({}, up)));
    } else {
      // The distance of 1 and the two shared planes leave no freedom between neighbours, so the
      // row is as rigid as the girder. Only its first block is held, by a hinge at the origin.
      in_memory::dimension* const gap = app.distance(last[0], sides[0], 1);
      if (i == 15) made.gap = gap;
      for (int k : {1, 2}) app.coincident(last[k], sides[k]);
    }
    last = sides;
  }
  return made;
}

// A frame is led all the way round its hinge. A value in its middle changes while the hand holds it: the
// parts behind that make way.
TEST(drag, moves_a_super_set_as_one_body) {
  for (const auto make : {girder_of_bars, row_of_blocks}) {
    application app;
    const welded_row row = make(app);
    std::vector<vec> starts;
    for (const geometry* mark : row.marks) starts.push_back(mark->at);
    for (int i = 0; i <= 36; ++i) {
      // Ten degrees a step, once all the way round. Each mark is compared with a rigid turn of its
      // start, not only the one under the hand.
      const motion turn = motion::rotation({}, up, std::numbers::pi / 18 * i);
      EXPECT_TRUE(app.drag_to_ray(row.marks.back(), turn(starts.back()), up));
      EXPECT_TRUE(app.satisfied());
      for (std::size_t k = 0; k < starts.size(); ++k) expect_near(row.marks[k]->at, turn(starts[k]));
    }
    row.gap->value += 0.1;
    app.drag_to_ray(row.marks.back(), row.marks.back()->at, up);
    EXPECT_TRUE(app.satisfied());
    // The last mark is about 29 from the hinge and the hand now at 20. The frame can't shorten, so
    // only its direction is compared.
    app.drag_to_ray(row.marks.back(), {0, 20, 0}, up);
    EXPECT_TRUE(app.satisfied());
    expect_near(unit(row.marks.back()->at), {0, 1, 0});
  }
}

// While the hand is out of reach, the rocker gets into another local minimum of the gap. It leaves that the
// way that it came, over several steps, though the hand has less than a third of its way left.
TEST(drag, brings_a_rocker_back_from_another_local_minimum) {
  for (const bool does_length_change : {false, true}) {
    application app;
    const vec places[] = {{2, 2, 0}, {5, 2, 0}};
    geometry *crank = app.point(places[0]), *rocker = app.point(places[1]),
             *sheet = app.fixed(app.plane({}, up));
    for (geometry* joint : {crank, rocker}) app.coincident(joint, sheet);
    in_memory::dimension* const reach = app.distance(app.fixed(app.point({0, 0, 0})), crank, std::sqrt(8.0));
    bar(app, app.fixed(app.point({4, 0, 0})), bar(app, crank, rocker));
    for (int i = 0; i <= 200; ++i) {
      const double angle = 2 * std::numbers::pi * i / 200;
      const vec last = rocker->at;
      // A changed value begins the drag anew, so the later motions count from another place. Then
      // neither the steps nor the end can be compared with the drawn ones, but the way back along
      // the trail is still expected.
      if (i == 130 && does_length_change) reach->value += 0.01;
      app.drag({rocker}, motion::translation({3 * std::cos(angle) - 3, 3 * std::sin(angle), 0}));
      EXPECT_TRUE(app.satisfied());
      // The hand goes 0.09 a step. The rocker may go up to 1.3 while it leaves the other minimum,
      // but must not jump all the way.
      if (!does_length_change) expect_near(rocker->at, last, 1.3);
    }
    EXPECT_TRUE(was_solved_by(app, "drag: back along the trail"));
    if (does_length_change) continue;
    expect_near(crank->at, places[0]);
    expect_near(rocker->at, places[1]);
  }
}

// A piston is pulled out to its dead centre and pushed back. The crank could go on to the other side.
TEST(drag, brings_a_crank_back_from_its_dead_centre) {
  const vec elbow{1, std::sqrt(3.0), 0}, start{1 + std::sqrt(6.0), 0, 0};
  for (const auto& [radius, steps] : {std::pair{2, 40}, {3, 30}, {4, 200}}) {
    application app;
    geometry *knee = app.point(elbow), *piston = app.point(start), *sheet = app.fixed(app.plane({}, up));
    app.coincident(knee, sheet);
    app.coincident(piston, app.fixed(app.line({}, {1, 0, 0})));
    app.distance(app.fixed(app.point({})), knee, 2);
    app.distance(knee, piston, 3);
    // Stretched, the links reach 2 + 3 = 5, and the piston starts at 3.45. Even the smallest
    // circle takes the hand out to 7.45, so the knee is pulled straight each time. On the way
    // back, (1, -sqrt(3)) would suit the piston as well as the drawn place of the knee.
    for (int i = 0; i <= steps; ++i) {
      const double angle = 2 * std::numbers::pi * i / steps;
      app.drag({piston},
               motion::translation({radius - radius * std::cos(angle), radius * std::sin(angle), 0}));
      EXPECT_TRUE(app.satisfied());
    }
    expect_near(piston->at, start);
    expect_near(knee->at, elbow);
    EXPECT_TRUE(was_solved_by(app, "drag: off a dead centre"));
  }
}

// At first, neither the piston that a pin drives nor the follower on a cam moves.
TEST(drag, turns_a_wheel_out_of_a_dead_centre) {
  for (const bool has_cam : {false, true}) {
    application app;
    geometry *shaft = app.line({}, up), *side = app.plane({}, up), *pin = app.point({3, 0, 0}),
             *cam = app.ellipse({}, up, {0, 1, 0}, 5, 3), *driven = app.point({has_cam ? 3.0 : 13.0, 0, 0});
    geometry* wheel = app.set({shaft, side, pin, cam});
    app.coincident(shaft, app.fixed(app.line({}, up)));
    app.coincident(side, app.fixed(app.plane({}, up)));
    app.coincident(driven, app.fixed(app.line({}, {1, 0, 0})));
    // Both driven points are at an extreme as drawn. The ellipse crosses the x axis with its short
    // half axis of 3, and the rod of 10 is in line with the pin at 3, so the piston is at its
    // farthest, 13. A turn by 0.1 brings it only to 12.98.
    if (has_cam)
      app.coincident(driven, cam);
    else
      app.distance(driven, pin, 10);
    for (const double angle : {0.1, 0.3}) {
      app.drag({wheel}, motion::rotation({}, up, angle));
      EXPECT_TRUE(app.satisfied());
      expect_near(pin->at, {3 * std::cos(angle), 3 * std::sin(angle), 0});
    }
  }
}

// In this singular position, no crank can turn before the others. The hand leads the first one along its
// circle, or along a larger one.
TEST(drag, turns_all_cranks_of_a_singular_mechanism) {
  for (const auto& [count, radius] : {std::pair{12, 1.0}, std::pair{40, 1.0}, std::pair{40, 1.05}}) {
    application app;
    std::vector<geometry*> pins;
    for (int i = 0; i < count; ++i) {
      // The cranks stand 3 apart and all point along x, in line with the rods of 3 between their
      // pins. In line, a rod doesn't tell to which side the next crank has to turn.
      const vec axle{3.0 * i, 0, 0}, pin = axle + vec{1, 0, 0};
      geometry* const bearing = app.line(axle, up);
      pins.push_back(app.point(pin));
      app.set({bearing, pins.back()});
      app.coincident(bearing, app.fixed(app.line(axle, up)));
      app.coincident(pins.back(), app.fixed(app.plane({}, up)));
      if (i > 0) app.distance(pins[i - 1], pins[i], 3);
    }
    for (int i = 1; i <= 10; ++i)
      app.drag_to_ray(pins.front(), radius * vec{std::cos(0.1 * i), std::sin(0.1 * i), 0}, up);
    EXPECT_TRUE(app.satisfied());
    // All cranks have to end at the angle of 1, also where the hand is on the circle of 1.05 that
    // no pin can reach. Which strategy finds that is checked only for the circle of 1.
    for (int i = 0; i < count; ++i) expect_near(pins[i]->at, {3.0 * i + std::cos(1.0), std::sin(1.0), 0});
    EXPECT_TRUE(radius != 1.0 || was_solved_by(app, "drag: all turned alike"));
  }
}

// The ball turns a lot on the way, but none of its points goes far in a step.
TEST(drag, leads_a_ball_that_leans_on_a_ring_home) {
  application app;
  geometry *ball = app.sphere({8, 0, 0}, 0.5), *mark = app.point({8, 1, 2});
  geometry* body = app.set({ball, mark});
  app.tangent(ball, app.fixed(app.torus({}, up, 6, 1.5)));
  constexpr int steps = 36;
  for (int i = 0; i <= 2 * steps; ++i) {
    // Once round a circle with the radius 3, then back the same way. In touch, the centre of the
    // ball is 1.5 + 0.5 = 2 from the middle line of the ring, as it is drawn at 6 + 2 = 8. The
    // mark is off the centre and shows whether the ball has turned back as well.
    const double angle = 2 * std::numbers::pi * std::min(i, 2 * steps - i) / steps;
    app.drag({body}, motion::translation({3 * std::sin(angle), 0, 3 - 3 * std::cos(angle)}));
    EXPECT_TRUE(app.satisfied());
  }
  expect_near(mark->at, {8, 1, 2});
}

TEST(drag, leads_a_ball_back_along_the_wire_that_it_touches) {
  application app;
  // A closed curve in the plane with the radius r = 30 + 8 cos t, together with its first two
  // derivatives. With r' = -8 sin t, these are r * along + r' * out and (r'' - r) * out + 2r' *
  // along.
  const auto oval = [](double t) {
    const double c = std::cos(t), s = std::sin(t), radius = 30 + 8 * c;
    const vec out{c, s, 0}, along{-s, c, 0};
    return in_memory::curve_point{radius * out, radius * along - 8 * s * out,
                                  -(radius + 8 * c) * out - 16 * s * along};
  };
  const vec start{9, -31, 4};
  geometry* ball = app.sphere(start, 4);
  geometry* body = app.set({ball, app.point(start + vec{-15, 14, 15})});
  app.tangent(ball, app.fixed(app.curve(oval, {0, 2 * std::numbers::pi})));
  vec last = start;
  for (int i = 1; i <= 40; ++i) {
    // The hand rises by 0.4 a step to a height of 8 and comes down again. The ball may go 5 a
    // step, and the first step also has to bring it into touch. The wire is 60 wide, so a jump to
    // its far side would be caught.
    app.drag({body}, motion::translation(0.4 * std::min(i, 40 - i) * up));
    expect_near(ball->at, last, 5);
    last = ball->at;
  }
}

// Also where the curve isn't declared as closed.
TEST(drag, leads_a_point_round_the_corners_of_a_square) {
  constexpr std::array corners{vec{0, 0, 0}, vec{4, 0, 0}, vec{4, 4, 0}, vec{0, 4, 0}};
  const auto square = [&corners](double t) {
    // std::floor() and not a mere cast, so that t = -0.5 is on side -1, which is the last one, and
    // gives (0, 2). At t = 4, std::min() keeps to the last side, so the curve ends in its first
    // corner. Adding 4 keeps the index from being negative.
    const int side = std::min(3, static_cast<int>(std::floor(t)));
    const vec from = corners[(side + 4) % 4], along = corners[(side + 5) % 4] - from;
    return in_memory::curve_point{from + (t - side) * along, along, {}};
  };
  const auto tube = [&square](double u, double v) {
    const in_memory::curve_point at = square(u);
    return in_memory::surface_point{at.point + v * up, at.first, up, {}, {}, {}};
  };
  // The periodic interval has a corner at 0 as well, where it goes on into itself. The open one
  // ends there, so only its inner corners are named.
  const in_memory::interval round{.low = 0, .high = 4, .is_periodic = true, .corners = {0, 1, 2, 3}},
      cut_open{.low = 0, .high = 4, .corners = {1, 2, 3}}, height{.low = -9, .high = 9};
  // The inner knots are doubled, which lets a curve of degree 2 have corners there. Nine points
  // need 9 + 2 + 1 = 12 knots. Each second point is the middle of a side, so the pieces between
  // the corners are straight.
  in_memory::spline wire{.degree = 2, .knots = {0, 0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 4}};
  for (int i = 0; i <= 8; ++i) wire.points.push_back(square(0.5 * i).point);
  for (const double way : {-1.0, 1.0}) {
    application app;
    for (geometry* shape :
         {app.curve(square, round), app.curve(square, cut_open), app.sweep(square, up, round),
          app.sweep(square, up, cut_open), app.surface(tube, round, height),
          app.surface(tube, cut_open, height), app.spline(wire)}) {
      const vec start{2, 0, 0};
      geometry* point = app.point(start);
      app.coincident(point, app.fixed(shape));
      for (int i = 1; i <= 24; ++i) {
        const double angle = way * i * std::numbers::pi / 12;
        const vec hand{2 + 5 * std::sin(angle), 2 - 5 * std::cos(angle), 0};
        app.drag({point}, motion::translation(hand - start));
        // The hand goes round the middle of the square at a distance of 5, which is outside of it.
        // The nearest point is then the hand with both coordinates clamped: (5.5, -1.5) gives the
        // corner (4, 0). The point rests there until the hand has passed the corner, and then has
        // to go on along the next side.
        expect_near(point->at, {std::clamp(hand.x, 0.0, 4.0), std::clamp(hand.y, 0.0, 4.0), 0});
      }
    }
  }
}

// Along the side towards the hand, and along the fold of a sheet.
TEST(drag, leads_a_point_out_of_the_corner_in_which_it_rests) {
  // Comes in along the x axis for t < 0 and goes out along the y axis from t = 0 on. The origin is
  // the corner between the two, and the derivative given there is that of the second side.
  const auto rib = [](double t) {
    return t < 0 ? in_memory::curve_point{{-t, 0, 0}, {-1, 0, 0}, {}}
                 : in_memory::curve_point{{0, t, 0}, {0, 1, 0}, {}};
  };
  const auto sheet = [&rib](double u, double v) {
    const in_memory::curve_point at = rib(u);
    return in_memory::surface_point{at.point + v * up, at.first, up, {}, {}, {}};
  };
  const in_memory::interval folded{.low = -9, .high = 9, .corners = {0}};
  for (const bool is_sheet : {false, true})
    for (const vec& side : {vec{2, 0.5, 0}, vec{0.5, 2, 0}, vec{-1, -1, 0}}) {
      application app;
      geometry* point = app.point({});
      app.coincident(point, app.fixed(is_sheet ? app.surface(sheet, folded, {.low = -9, .high = 9})
                                               : app.curve(rib, folded)));
      // The point starts in the corner. The hand at (2, 0.5) leads it along x to 2, the one at
      // (0.5, 2) along y to 2, and the one at (-1, -1) along neither. Each hand also pulls up by
      // 1: the point can follow that on the sheet, whose fold is upright, but not on the curve.
      app.drag({point}, motion::translation(side + up));
      const vec along = side.x > side.y ? vec{side.x, 0, 0} : vec{0, std::max(0.0, side.y), 0};
      expect_near(point->at, is_sheet ? along + up : along);
    }
}

// On the way to the other branch of the elbow, the arm couldn't reach the hand.
TEST(drag, stays_at_the_hand_on_the_other_branch_of_the_elbow) {
  application app;
  geometry *elbow = app.point({0, 3, 0}), *held = app.point({3, 4, 0}), *floor = app.fixed(app.plane({}, up));
  for (geometry* joint : {elbow, held}) app.coincident(joint, floor);
  bar(app, app.fixed(app.point({0, 0, 0})), bar(app, held, elbow));
  constexpr int steps = 40;
  for (int i = 0; i <= steps; ++i) {
    const double angle = 2 * std::numbers::pi * (i + 0.375 * steps) / steps;
    // At i = 0, the angle is 135 degrees and the hand at the drawn (3, 4). Its circle goes out to
    // 7.1 from the origin, while the arm reaches 3 + sqrt(10) = 6.16. The place isn't checked
    // beyond that, but once the hand is in reach again, the held point has to be there.
    const vec hand = {3 + std::sqrt(2.0) + 2 * std::cos(angle), 4 - std::sqrt(2.0) + 2 * std::sin(angle), 0};
    app.drag_to_ray(held, hand, up);
    if (length(hand) < 3 + std::sqrt(10.0)) expect_near(held->at, hand, 1e-4);
  }
}

TEST(drag, brings_all_along_in_maximum_move_also_after_an_undo) {
  application app;
  geometry *sides[] = {app.plane({0, 0, 0}, up), app.plane({0, 0, 0}, up)},
           *corners[] = {app.point({1, 0, -1}), app.point({1, 0, 1})};
  for (const int i : {0, 1}) app.set({sides[i], corners[i]});
  app.coincident(sides[0], sides[1]);
  for (const double way : {1, 2, 3}) {
    // Only the shared plane joins the bodies, so the second one could stay behind, but in this
    // mode it has to come along by the full way. The third motion follows an undone one and still
    // counts from the start: x = 1 + 3.
    EXPECT_TRUE(app.drag({corners[0]}, motion::translation({way, 0, 0}), HXL3_DRAG_MAXIMUM_MOVE));
    for (const geometry* each : corners) EXPECT_NEAR(each->at.x, 1 + way, 1e-6);
    if (way == 2) app.undo(HXL3_UNDO_TO_PREVIOUS);
  }
}

TEST(drag, takes_along_what_an_equation_ties_to_it) {
  application app;
  geometry *bodies[2], *handles[2];
  in_memory::dimension* angles[2];
  for (const int i : {0, 1}) {
    const vec centre = {10.0 * i, 0, 0};
    geometry *axle = app.line(centre, up), *face = app.plane(centre, up), *arm = app.line(centre, {1, 0, 0});
    handles[i] = app.point(centre + vec{3, 0, 0});
    bodies[i] = app.set({axle, face, arm, handles[i]});
    app.coincident(axle, app.fixed(app.line(centre, up)));
    app.coincident(face, app.fixed(app.plane(centre, up)));
    angles[i] = app.angle(arm, app.fixed(app.line(centre, {1, 0, 0})), 0);
  }
  // The first angle less twice the second one is 0. So the second body turns half as far as the
  // hand leads the first one: by 1 radian in the end, for 2.
  app.linear({{1, app.value_of(angles[0])}, {-2, app.value_of(angles[1])}});
  app.evaluate();
  for (int i = 0; i <= 20; ++i) {
    const double angle = 0.1 * i;
    EXPECT_TRUE(app.drag_to_ray(bodies[0], {3 * std::cos(angle), 3 * std::sin(angle), 0}, up));
    expect_near(handles[1]->at, {10 + 3 * std::cos(0.5 * angle), 3 * std::sin(0.5 * angle), 0});
    EXPECT_TRUE(app.satisfied());
  }
  // Without a mode, this takes back the whole drag, not only its last step.
  app.undo();
  expect_near(handles[1]->at, {13, 0, 0});
  EXPECT_TRUE(app.satisfied());  // the angles that the equation knows have come back, too
  EXPECT_EQ(app.status(angles[1]), HXL3_D_SOLVED);
}

// The hand leads the shoe slowly, and always beside the rail.
TEST(drag, doesnt_turn_a_body_that_slides_along_a_curved_rail) {
  application app;
  const auto wave = [](double t) {
    return in_memory::curve_point{{t, std::sin(t), 0}, {1, std::cos(t), 0}, {0, -std::sin(t), 0}};
  };
  geometry *shoe = app.point({}), *top = app.point(3 * up), *side = app.point({1, 2, 0});
  app.set({shoe, top, side});
  app.coincident(shoe, app.fixed(app.curve(wave, {0, 10})));
  app.evaluate();
  // The hand goes to x = 4 in steps of 0.04. The body touches the rail with one point only and
  // could turn about it freely. That its other two points keep their offsets from the shoe shows
  // that it was only shifted.
  for (int i = 0; i <= 100; ++i) app.drag_to_ray(shoe, wave(0.04 * i).point + vec{0, 0.3, 0}, up);
  EXPECT_GT(shoe->at.x, 3.5);
  expect_near(top->at, shoe->at + 3 * up);
  expect_near(side->at, shoe->at + vec{1, 2, 0});
}

// The line comes closer to parallel with one of the others, but three distances don't let it become parallel.
TEST(drag, moves_a_line_that_is_nearly_parallel_to_its_neighbours) {
  application app;
  const vec at{0.144, 1.422, 0.878}, along = unit({-0.3, -0.7, 0.648}), post{0.225, -3.406, -4.121};
  geometry* line = app.line(at, along);
  // The distances are computed from the line as drawn, so they fit together. For the point, it is
  // the length of the cross product with the unit direction; for each other line, the part of the
  // offset that lies along the common normal. A line has four freedoms, so three distances leave
  // one for the hand.
  app.distance(line, app.fixed(app.point(post)), length(cross(post - at, along)));
  for (const auto& [beside, other] : {std::pair(vec{-0.967, 2.209, 0.015}, vec{0.165, -0.942, -0.291}),
                                      {{-0.948, -5.372, -0.045}, {-0.255, -0.748, 0.613}}})
    app.distance(line, app.fixed(app.line(beside, unit(other))),
                 std::abs(dot(beside - at, unit(cross(along, other)))));
  app.evaluate();
  app.drag({line}, motion::translation({0.3, 0, 0}));
  EXPECT_GT(length(line->along - along), 0.01);
  EXPECT_TRUE(app.satisfied());
}

// Turns about a fixed bearing.
struct wheel {
  static constexpr vec x{1, 0, 0};
  const vec centre, drawn;
  geometry *body, *mark;  // on the rim
  in_memory::variable* angle;

  wheel(application& app, const vec& at, double radius) : centre(at), drawn(at + radius * x) {
    geometry *axle = app.line(centre, up), *face = app.plane(centre, up), *arm = app.line(centre, x),
             *bearing = app.fixed(app.line(centre, up));
    mark = app.point(drawn);
    body = app.set({axle, face, arm, mark});
    app.coincident(axle, bearing);
    app.coincident(face, app.fixed(app.plane({}, up)));
    // Measured about the bearing, the angle has a sign and can go past half a turn, which the
    // equations between wheels need.
    angle = app.value_of(app.angle(app.fixed(app.line({}, x)), arm, 0)->about(bearing));
  }
  // Turns the drawn place of the mark, so whole turns make no difference here.
  void expect_turned_by(double by) const { expect_near(mark->at, motion::rotation(centre, up, by)(drawn)); }
};

// The small wheel turns by up to 115 degrees in a step. The rack is much longer than its way.
TEST(drag, turns_geared_wheels_quickly_beside_a_long_rack) {
  application app;
  const vec x{1, 0, 0};
  const wheel large(app, {}, 40), small(app, {50, 0, 0}, 10);
  // 40 times the large angle plus 10 times the small one is 0: the small wheel turns four times as
  // far, the other way round.
  app.linear({{40, large.angle}, {10, small.angle}});
  geometry *edge = app.line({0, -40, 0}, x), *side = app.plane({}, up), *end = app.plane(500 * x, x);
  app.set({edge, side, end});
  app.coincident(edge, app.fixed(app.line({0, -40, 0}, x)));
  app.coincident(side, app.fixed(app.plane({}, up)));
  in_memory::variable* way = app.value_of(app.distance(app.fixed(app.plane({}, x)), end, 500));
  // The end of the rack starts at 500 and moves by the arc of the large wheel: by 40 * 1.9 = 76 in
  // the last step.
  app.linear({{1, way}, {-40, large.angle}}, -500);
  app.evaluate();
  for (const double angle : {0.0, 0.2, 0.4, 0.9, 1.4, 1.9}) {
    app.drag_to_ray(large.body, 40 * vec{std::cos(angle), std::sin(angle), 0}, up);
    large.expect_turned_by(angle);
    small.expect_turned_by(-4 * angle);
  }
}

// The hand of a user is never exactly on the rim.
TEST(drag, turns_geared_wheels_quickly_with_the_hand_beside_the_rim) {
  application app;
  const wheel slow(app, {}, 40), quick(app, {90, 0, 0}, 40);
  app.linear({{8, slow.angle}, {-1, quick.angle}});
  app.evaluate();
  for (int i = 0; i <= 20; ++i) {
    const double angle = 0.15 * i;
    // The hand is 4 outside the rim, so only its direction can be met. A step of 0.15 turns the
    // quick wheel by 1.2, and the 3 radians at the end make 24 for it, nearly four turns.
    app.drag_to_ray(slow.mark, 44 * vec{std::cos(angle), std::sin(angle), 0}, up);
    slow.expect_turned_by(angle);
    quick.expect_turned_by(8 * angle);
  }
}

// The hand also moves across the spindle, where the jaw can't follow.
TEST(drag, draws_the_jaw_of_a_vice_along_its_spindle) {
  constexpr double turns = 10;  // for the way of the jaw
  const vec x{1, 0, 0};
  for (const int steps : {1, 10}) {
    application app;
    geometry *jaw = app.line({}, x), *side = app.plane({}, up), *bore = app.line({}, x),
             *face = app.plane({}, x), *grip = app.point({0, 0, 1}), *spindle = app.line({}, x),
             *collar = app.plane({}, x), *handle = app.line({}, up), *bed = app.fixed(app.line({}, x));
    app.set({jaw, side, bore, face, grip});
    app.set({spindle, collar, handle, app.point({4, 0, 1})});
    app.coincident(jaw, bed);
    app.coincident(side, app.fixed(app.plane({}, up)));
    app.coincident(bore, spindle);
    app.coincident(face, collar);
    auto *way = app.value_of(app.distance(app.fixed(app.plane(-9 * x, x)), face, 9)),
         *turn = app.value_of(app.angle(app.fixed(app.line({}, up)), handle, 0)->about(bed));
    // The constant makes the equation hold as drawn, with 9 for the way and 0 for the turn. To
    // move the jaw by 1 then takes ten turns of the spindle, in the first case within a single
    // step. So it matters how many turns there are, not only where the handle points.
    app.linear({{2 * std::numbers::pi * turns, way}, {-1, turn}}, -9 * 2 * std::numbers::pi * turns);
    for (int i = 0; i <= steps; ++i) app.drag({grip}, motion::translation(1.0 * i / steps * vec{1, 0, 0.3}));
    expect_near(grip->at, {1, 0, 1}, 1e-3);
  }
}

// Each variable is as large as the one before it.
TEST(drag, has_no_recursion_as_deep_as_a_chain_of_equations) {
  constexpr int equations = 20'000;
  // On a small stack, a recursion over the chain would fail here, while it could go unnoticed on a
  // usual one.
  run_with_small_stack([] {
    application app;
    geometry* point = app.point({5, 0, 0});
    in_memory::variable* last = app.value_of(app.distance(app.fixed(app.point({})), point, 5));
    for (int i = 0; i < equations; ++i) {
      in_memory::variable* next = app.free_variable(5);
      app.linear({{1, last}, {-1, next}});
      last = next;
    }
    app.evaluate();
    EXPECT_TRUE(app.drag({point}, motion::translation({1, 0, 0})));
    // The equations pass the value on from one variable to the next, so the last one has to go
    // from 5 to 6 with the point.
    EXPECT_NEAR(last->value, 6, 1e-6);
  });
}

// The board can also follow the hand with a rotation by 30 to 44 degrees. A rod whose length is a variable
// hangs on it, or none.
TEST(drag, tilts_a_board_on_a_saddle_by_little) {
  const auto saddle = [](double u, double v) {
    // The height 0.2 (u² - v²) with its derivatives: by u and v, then by uu, uv and vv. It bends
    // up along u and down along v, so a plane that touches it also cuts through it.
    return in_memory::surface_point{
        {u, v, 0.2 * (u * u - v * v)}, {1, 0, 0.4 * u}, {0, 1, -0.4 * v}, {0, 0, 0.4}, {}, {0, 0, -0.4}};
  };
  for (const bool has_rod : {false, true})
    for (const vec& by : {vec{-0.2, 0, 0.05}, vec{0, 0.1, 0.1}, vec{0.2, 0.1, 0.05}, vec{-0.2, 0.1, -0.05}}) {
      application app;
      geometry *board = app.plane({0.17, 0.09, 0}, unit({0.03, 0.085, 1})),
               *corner = app.point({0.72, 2.65, 2.72});
      geometry* body = app.set({board, corner, app.point({-1.08, -1.83, -0.21})});
      app.tangent(board, app.fixed(app.surface(saddle, {-3, 3}, {-3, 3})));
      if (has_rod) app.value_of(app.distance(corner, app.point({0.72, 2.65, 4.72}), 2));
      app.evaluate();
      const vec before = board->along;
      app.drag({body}, motion::translation(by));
      // These are unit vectors. If the normal turned by 30 degrees, they would differ by 2 sin 15°
      // = 0.52. The bound of 0.3 allows about 17 degrees.
      EXPECT_LT(length(board->along - before), 0.3) << has_rod;
    }
}

// Two hinged bodies. An equation relates their unsigned angles to the x axis.
struct tied_hinges {
  application app;
  geometry *bodies[2], *arms[2];

  tied_hinges(double start, std::array<double, 2> factors, double constant) {
    in_memory::dimension* angles[2];
    for (const int i : {0, 1}) {
      const vec centre = {10.0 * i, 0, 0};
      geometry *axle = app.line(centre, up), *face = app.plane(centre, up);
      arms[i] = app.line(centre, {std::cos(start), std::sin(start), 0});
      bodies[i] = app.set({axle, face, arms[i]});
      app.coincident(axle, app.fixed(app.line(centre, up)));
      app.coincident(face, app.fixed(app.plane(centre, up)));
      // Without about(), the angle has no sign: the equation sees 0.06 for an arm at 0.06 and for
      // one at -0.06. angle_of() tells them apart by the direction of the arm.
      angles[i] = app.angle(arms[i], app.fixed(app.line(centre, {1, 0, 0})), start);
    }
    app.linear({{factors[0], app.value_of(angles[0])}, {factors[1], app.value_of(angles[1])}}, constant);
    app.evaluate();
  }
  double angle_of(int i) const { return std::atan2(arms[i]->along.y, arms[i]->along.x); }
  void drag(double angle) { app.drag_to_ray(bodies[0], {3 * std::cos(angle), 3 * std::sin(angle), 0}, up); }
};

TEST(drag, stops_where_an_equation_would_need_a_negative_angle) {
  // The angles add up to 1 and are both 0.5 at first. If the first one went beyond 1, the second
  // would have to be negative, which an unsigned angle can't be. So the first body has to stop at
  // 1 while the hand goes on to 1.3.
  tied_hinges hinges(0.5, {1, 1}, -1);
  for (int i = 0; i <= 20; ++i) {
    const double angle = 0.5 + 0.04 * i;
    hinges.drag(angle);
    EXPECT_NEAR(hinges.angle_of(0), std::min(angle, 1.0), 1e-4) << i;
    EXPECT_TRUE(hinges.app.satisfied()) << i;
  }
  const double last = hinges.angle_of(0);
  // An evaluation from this extreme position must not turn the bodies back.
  hinges.app.evaluate();
  EXPECT_NEAR(hinges.angle_of(0), last, 1e-6);
}

TEST(drag, turns_bodies_with_equal_angles_past_zero) {
  // The angles are equal. From i = 8 on, the hand is below zero, at first at -0.06. The equation
  // would also allow the second arm to turn back to 0.06, but it has to go through zero together
  // with the first one.
  tied_hinges hinges(0.5, {1, -1}, 0);
  for (int i = 0; i <= 20; ++i) {
    const double angle = 0.5 - 0.07 * i;
    hinges.drag(angle);
    EXPECT_NEAR(hinges.angle_of(0), angle, 1e-6) << i;
    EXPECT_NEAR(hinges.angle_of(1), angle, 1e-6) << i;
    EXPECT_TRUE(hinges.app.satisfied()) << i;
  }
}

// Two beads on parallel wires. Their distance is twice a variable.
TEST(drag, leads_variables_back_with_the_hand) {
  application app;
  constexpr vec x{1, 0, 0};
  geometry *fixed = app.fixed(app.line({}, x)), *wire = app.line({0, 3, 0}, x);
  geometry *bead = app.point({}), *other = app.point({4, 3, 0});
  app.coincident(fixed, bead);
  app.parallel(fixed, wire);
  app.distance(fixed, wire, 3);
  app.coincident(wire, other);
  // The distance less twice the variable is 0, as drawn with 5 and 2.5. The variable is free and
  // can take up what the hand does: with the bead at -0.1, the distance is sqrt(4.1² + 3²) = 5.08
  // and the variable 2.54. So the other bead can end where it was drawn.
  app.linear({{1, app.value_of(app.distance(bead, other, 5))}, {-2, app.free_variable(2.5)}});
  app.evaluate();
  for (const double way : {0.1, 0.1, -0.1, -0.1}) {
    EXPECT_TRUE(app.drag({bead}, motion::translation(way * x)));
    EXPECT_TRUE(app.satisfied());
  }
  expect_near(other->at, {4, 3, 0}, 1e-3);
}

TEST(move_and_evaluate, starts_from_where_geometry_is_asked_to_be) {
  application app;
  geometry* point = app.point({3, 0, 0});
  app.distance(point, app.fixed(app.point({0, 0, 0})), 3);
  // (0, 3, 0) is 3 from the origin, too, so the point stays just where it was put. The second
  // motion counts from there, not from the drawn place, and asks for (0, 6, 0). The distance
  // brings the point back: a success, but not an exact one.
  EXPECT_EQ(app.move_and_evaluate(point, motion::translation({-3, 3, 0})), HXL3_M_AND_E_SUCCEEDED_EXACTLY);
  expect_near(point->at, {0, 3, 0});
  EXPECT_EQ(app.move_and_evaluate(point, motion::translation({0, 3, 0})), HXL3_M_AND_E_SUCCEEDED);
  expect_near(point->at, {0, 3, 0});
}

TEST(move_and_evaluate, gives_a_circle_its_asked_radius_where_all_else_can_follow) {
  // The outcome is exact only if the circle gets both its shift along x and its radius of 2 + 1.5.
  // Alone or with a free point on it, it does. With its centre held, it gets the radius but not
  // the shift. With three fixed points on it, it gets neither and keeps its radius of 2.
  const struct {
    const char* what;
    void (*constrain)(application&, geometry* circle);
    HXL3_m_and_e_outcome outcome;
    double radius;
  } cases[] = {
      {"alone", [](application&, geometry*) {}, HXL3_M_AND_E_SUCCEEDED_EXACTLY, 3.5},
      {"a point on it",
       [](application& app, geometry* circle) {
         app.coincident(app.point({2, 0, 0}), circle);
       },
       HXL3_M_AND_E_SUCCEEDED_EXACTLY, 3.5},
      {"a point on it, and its centre is held",
       [](application& app, geometry* circle) {
         app.coincident(app.point({2, 0, 0}), circle);
         app.coincident(circle, app.fixed(app.plane({}, up)));
         app.concentric(circle, app.fixed(app.line({}, up)));
       },
       HXL3_M_AND_E_SUCCEEDED, 3.5},
      {"three fixed points on it",
       [](application& app, geometry* circle) {
         for (const vec& at : {vec{2, 0, 0}, vec{-2, 0, 0}, vec{0, 2, 0}})
           app.coincident(app.fixed(app.point(at)), circle);
       },
       HXL3_M_AND_E_SUCCEEDED, 2},
  };
  for (const auto mode : {HXL3_MOVE_EVAL_STANDARD, HXL3_MOVE_EVAL_RELAXATION, HXL3_MOVE_EVAL_MINIMUM_MOVE})
    for (const auto& [what, constrain, outcome, radius] : cases) {
      application app;
      geometry* circle = app.circle({}, up, 2);
      constrain(app, circle);
      app.evaluate();
      EXPECT_EQ(app.move_and_evaluate(circle, motion::translation({1, 0, 0}), mode, 1.5), outcome) << what;
      EXPECT_NEAR(circle->radius, radius, 1e-6) << what;
      EXPECT_TRUE(app.satisfied()) << what;
      // A radius of 3.5 - 9 or 2 - 9 would be negative, so this wish can't be met. The call
      // succeeds without being exact, and the radius stays as it is.
      EXPECT_EQ(app.move_and_evaluate(circle, {}, mode, -9), HXL3_M_AND_E_SUCCEEDED) << what;
      EXPECT_NEAR(circle->radius, radius, 1e-6) << what;
    }
}

TEST(move_and_evaluate, turns_a_body_about_its_fixed_member) {
  application app;
  geometry *pivot = app.fixed(app.point({0, 0, 0})), *end = app.point({3, 0, 0}),
           *hung = app.point({5, 0, 0});
  geometry* bar = app.set({pivot, end});
  app.distance(end, hung, 2);
  // The fixed pivot can't take the shift, so the bar can at most turn about it. Where it ends is
  // left open, but the point that hangs on it has to keep its distance.
  app.move_and_evaluate(bar, motion::translation({0, 1, 0}));
  EXPECT_TRUE(app.satisfied());
}

TEST(move_and_evaluate, knows_what_is_free_beside_a_contradiction) {
  application app;
  geometry *moved = app.point({0, 0, 0}), *next = app.point({3, 0, 0}), *torn = app.point({6, 0, 0});
  app.distance(moved, next, 3);
  app.distance(next, torn, 3);
  // The torn point can't be both 5 and 50 from the same place. The other end of the chain can
  // still move, and its status has to say so.
  for (const double length : {5, 50}) app.distance(torn, app.fixed(app.point({8, 0, 0})), length);
  app.move_and_evaluate(moved, motion::translation({0, 1, 0}), HXL3_MOVE_EVAL_MINIMUM_MOVE);
  EXPECT_EQ(app.status(moved), HXL3_G_UNDER_DEFINED);
  EXPECT_NE(app.status(torn), HXL3_G_UNDER_DEFINED);
}

TEST(move_and_evaluate, leaves_a_body_with_its_fixed_members) {
  for (const bool is_determined : {false, true}) {
    application app;
    geometry *pivot = app.fixed(app.point({0, 0, 0})), *end = app.point({3, 0, 0});
    geometry* bar = app.set({pivot, end, app.circle({5, 0, 0}, {0, 0, 1}, 1)});
    // In one case, a second fixed member takes the last freedom of the bar. In the other, the
    // distance can't be met: the end stays 3 from the pivot, hence at least 6 from (9, 0, 0), not
    // 1. So the members are checked by themselves below, not the whole model.
    if (is_determined)
      app.fixed(bar->members.back());
    else
      app.distance(end, app.fixed(app.point({9, 0, 0})), 1);
    app.move_and_evaluate(bar, motion::translation({0, 1, 0}));
    EXPECT_TRUE(in_memory::objections_to(*end).empty());
    EXPECT_TRUE(in_memory::objections_to(*pivot).empty());
  }
}

constexpr HXL3_move_eval_mode move_modes[] = {HXL3_MOVE_EVAL_STANDARD, HXL3_MOVE_EVAL_RELAXATION,
                                              HXL3_MOVE_EVAL_MINIMUM_MOVE};

TEST(move_and_evaluate, leaves_what_hangs_on_a_point_that_has_to_stay) {
  for (const HXL3_move_eval_mode mode : move_modes) {
    application app;
    geometry *held = app.point({1, 1, 1}), *hung = app.point({1, 5, 1}), *last = app.point({5, 5, 1});
    // Three distances leave the held point only two places: (1, 1, 1) and its mirror image (1, -1,
    // 1). The motion leads to neither, so the point has to stay, and what hangs on it has no
    // reason to move either.
    for (const vec& corner : {vec{0, 0, 0}, vec{4, 0, 0}, vec{0, 0, 4}})
      app.distance(held, app.fixed(app.point(corner)), length(vec{1, 1, 1} - corner));
    app.distance(held, hung, 4);
    app.distance(hung, last, 4);
    app.move_and_evaluate(held, motion::translation({0.6, 0, 0.8}), mode);
    expect_near(held->at, {1, 1, 1});
    expect_near(hung->at, {1, 5, 1});
  }
}

TEST(move_and_evaluate, takes_the_body_of_a_moved_point_along) {
  application app;
  geometry *corner = app.point({}), *other = app.circle({3, 0, 0}, {0, 0, 1}, 1);
  app.set({corner, other});
  // Only the corner is given a motion. Its body follows as a whole, so the circle is shifted by
  // the same 2, and that still counts as exact.
  EXPECT_EQ(app.move_and_evaluate(corner, motion::translation({0, 2, 0})), HXL3_M_AND_E_SUCCEEDED_EXACTLY);
  expect_near(corner->at, {0, 2, 0});
  expect_near(other->at, {3, 2, 0});
}

TEST(move_and_evaluate, tells_when_members_of_a_body_are_given_different_motions) {
  application app;
  geometry *corner = app.point({}), *other = app.point({0, 3, 0});
  app.set({corner, other});
  HXL3_g_node* const list[] = {app.node(corner), app.node(other)};
  const double along_x[4][4] = {{1, 0, 0, 1}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
  const double along_y[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 1}, {0, 0, 1, 0}, {0, 0, 0, 1}};
  for (const bool is_same : {true, false}) {
    // One transform for each geometry, as rows of four with the shift at their end. Given the same
    // one twice, the body can take it. Shifted by 1 along x and by 1 along y, the two points would
    // be 4.12 apart instead of 3, so the outcome can't be exact.
    const double(*const transforms[])[4] = {along_x, is_same ? along_x : along_y};
    EXPECT_EQ(HXL3_move_and_evaluate(app.system(), 2, list, transforms, nullptr, HXL3_MOVE_EVAL_STANDARD),
              is_same ? HXL3_M_AND_E_SUCCEEDED_EXACTLY : HXL3_M_AND_E_SUCCEEDED);
  }
}

TEST(move_and_evaluate, moves_a_fixed_body_once_with_all_that_it_holds) {
  application app;
  geometry *held = app.point({4, 0, 3}), *other = app.point({2, 0, 0}), *hung = app.point({4, 4, 3});
  geometry* body = app.fixed(app.set({held, other}));
  app.distance(held, hung, 4);
  // The body is named, not its members. If the motion were applied to the body and again to its
  // members, they would end at y = 2.
  app.move_and_evaluate(body, motion::translation({0, 1, 0}));
  expect_near(held->at, {4, 1, 3});
  expect_near(other->at, {2, 1, 0});
}

TEST(move_and_evaluate, has_others_make_way) {
  for (const HXL3_move_eval_mode mode : move_modes) {
    application app;
    geometry *elbow = app.point({3, 0.1, 0}), *wrist = app.point({6, 0, 0}), *hand = app.point({9, 0.1, 0});
    // Nested from the inside: shoulder to elbow, elbow to wrist, wrist to hand, each about 3 long.
    // The arm starts almost stretched. The asked place is 8.27 from the shoulder, so elbow and
    // wrist have to bend aside for the hand to get there exactly.
    bar(app, bar(app, bar(app, app.fixed(app.point({0, 0, 0})), elbow), wrist), hand);
    EXPECT_EQ(app.move_and_evaluate(hand, motion::translation({-1, 2, 0}), mode),
              HXL3_M_AND_E_SUCCEEDED_EXACTLY);
    expect_near(hand->at, {8, 2.1, 0});
    EXPECT_TRUE(app.satisfied());
  }
}

TEST(drag, leads_a_point_over_the_apex_of_a_cone) {
  application app;
  geometry* point = app.point({2, 0, 1});
  // A radius of 2 at z = 1 and a half angle of atan(2) put the apex at the origin, so above the x
  // axis the cone has the height |x| / 2. Between x = 0.5 and x = -0.5, the point is led over the
  // apex to the other side, at z = 0.25 on both.
  app.coincident(point, app.fixed(app.cone({0, 0, 1}, up, 2, std::atan(2))));
  for (const double x : {1.5, 0.5, -0.5, -1.5}) {
    EXPECT_TRUE(app.drag_to_ray(point, {x, 0, 0}, up));
    expect_near(point->at, {x, 0, 0.5 * std::abs(x)});
  }
}

// The cones touch inside each other's extent.
TEST(drag, keeps_cones_in_touch_that_widen_the_same_way) {
  for (const double lean : {0.02, 0.2, 0.5}) {
    application app;
    auto* standing = app.fixed(app.cone({}, {0, 0, 1}, 1, 0.3));
    // The apex of the standing cone is 1 / tan(0.3) = 3.2 below its given circle, and that of the
    // leaning one 1 / tan(0.4) = 2.4 back along its axis. Both widen upwards.
    auto* leaning = app.cone({1, 0.5, -6}, unit(vec{0.5 * lean, lean, 1}), 1, 0.4);
    auto* touch = app.tangent(standing, leaning);
    app.evaluate();
    for (const double way : {0.5, 1.0, 2.0}) {
      EXPECT_TRUE(app.drag({leaning}, motion::translation({way, 0, 0})));
      EXPECT_TRUE(app.satisfied()) << lean << ' ' << way;
      EXPECT_EQ(app.status(touch), HXL3_D_SOLVED);
    }
  }
}

TEST(drag, keeps_a_bar_in_touch_that_lies_along_a_channel) {
  for (const double radius : {0.0, 0.5}) {
    application app;
    const auto profile = [](double t) {
      // A parabola that is bent most at its bottom, with a radius of curvature of 1 / 0.1 = 10
      // there. The bar with the radius 0.5 fits in easily. A radius of 0 stands for a mere line as
      // the bar.
      return in_memory::curve_point{{t, 0.05 * t * t, 0}, {1, 0.1 * t, 0}, {0, 0.1, 0}};
    };
    geometry *channel = app.fixed(app.sweep(profile, up, {-9, 9})), *handle = app.point({1, 2, 3}),
             *bar = radius > 0 ? app.cylinder({0, radius, 0}, up, radius) : app.line({}, up);
    app.set({bar, handle, app.point({-1, 2, 1})});
    app.tangent(bar, channel);
    for (int i = 1; i <= 9; ++i) {
      EXPECT_TRUE(app.drag({handle}, motion::translation(0.1 * i * vec{1, 1, 1})));
      EXPECT_TRUE(app.satisfied()) << "radius " << radius << ", step " << i;
    }
  }
}

// They are given by circles at different heights of one cone.
TEST(drag, turns_a_plug_in_its_conical_socket) {
  application app;
  const double half_angle = 0.5;
  // The radii 2 tan and 3 tan at the heights 2 and 3 put the apex at the origin for both cones, so
  // plug and socket coincide as drawn. Only the turn about z is left, which the handle shows.
  auto *socket = app.cone({0, 0, 2}, up, 2 * std::tan(half_angle), half_angle),
       *plug = app.cone({0, 0, 3}, up, 3 * std::tan(half_angle), half_angle), *handle = app.point({3, 0, 4});
  app.set({plug, handle});
  app.coincident(plug, app.fixed(socket));
  EXPECT_TRUE(app.drag({handle}, motion::rotation({}, up, 0.5)));
  EXPECT_TRUE(app.satisfied());
  expect_near(handle->at, {3 * std::cos(0.5), 3 * std::sin(0.5), 4});
}

// Where the distance is the radius, both walls are equally near.
TEST(drag, keeps_the_distance_of_a_centre_from_the_wall_that_is_nearest) {
  for (const bool is_ball : {true, false}) {
    application app;
    geometry *room = is_ball ? app.sphere({4, 1, 2}, 2) : app.cylinder({4, 1, 1}, {0, 0, 1}, 2),
             *lamp = app.point({4, 1, 2});
    app.distance(room, lamp, 2)->to_boundary();
    for (const vec& along : {vec{0, 0, 1}, vec{-0.58, 0.18, -0.79}, vec{0.3, -0.9, 0.3}, vec{1, 0.2, 0}}) {
      // Inside, 2 from the nearest wall is only the very centre of the ball or the axis of the
      // cylinder, where the wall is equally near on opposite sides. The hand starts from wherever
      // the lamp is now, and the distance has to hold after each pull.
      app.drag_to_ray(lamp, lamp->at + vec{0.03, 0.1, -0.08}, unit(along));
      EXPECT_TRUE(app.satisfied());
    }
  }
}

TEST(move_and_evaluate, turns_a_hinged_body_where_the_hinge_allows) {
  for (const HXL3_move_eval_mode mode : move_modes) {
    hinged_body door;
    // A turn about the hinge itself is just what the constraints allow, so the outcome has to be
    // exact in each mode.
    EXPECT_EQ(door.app.move_and_evaluate(door.body, motion::rotation({0, 0, 0}, up, 0.5), mode),
              HXL3_M_AND_E_SUCCEEDED_EXACTLY);
    EXPECT_NEAR(door.angle(), 0.5, 1e-8);
  }
}

TEST(move_and_evaluate, leaves_no_fixed_curve_behind) {
  application app;
  geometry *rail = app.fixed(app.spline({.points = {{0, 0, 0}, {1, 1, 0}, {2, 0, 0}, {3, 1, 0}}})),
           *end = app.point({3, 0, 0}), *hung = app.point({5, 0, 0});
  app.set({rail, end});
  app.distance(end, hung, 2);
  // Shifted by (1, 1), the hung point would be sqrt(10) = 3.16 from the end, not 2. The end can't
  // come closer because the fixed rail holds its body, so the hung point has to give way alone.
  app.move_and_evaluate(hung, motion::translation({1, 1, 0}));
  expect_near(end->at, {3, 0, 0});
  EXPECT_TRUE(app.satisfied());
}

// At such a distance, a step of the hand is less than the rounding of a coordinate.
TEST(drag, of_a_point_at_a_huge_distance_ends_well) {
  application app;
  geometry* const line = app.line({5, 1, 2}, {3, 5, 8});
  app.distance(line, app.plane({}, {0, 1, 0}), 1e150);
  // No result is compared. The calls only have to return.
  for (const double x : {1.0, 2.0}) app.drag({line}, motion::translation({x, 0, 0}));
}

// Upright, the ladder could come down on either side.
TEST(drag, lets_a_ladder_down_on_the_side_that_it_came_from) {
  for (const double by : {0.05, 0.1, 0.2})
    for (double top = 2; top < 5; top += 0.137) {
      application app;
      // The ladder is 6 long for each start, since the foot is placed at sqrt(36 - top²).
      auto *foot = app.point({std::sqrt(36 - top * top), 0, 0}), *head = app.point({0, top, 0});
      app.set({foot, head});
      app.coincident(foot, app.fixed(app.line({}, {1, 0, 0})));
      app.coincident(head, app.fixed(app.line({}, {0, 1, 0})));
      const vec start = foot->at;
      // The pull grows from 0 to 5 and falls again. It takes the hand to top + 5, at least 7 and
      // thus above the 6 that the ladder reaches, so that it stands upright before it comes down.
      // The loop runs one step beyond 5, where std::max() gives 0, so the hand ends at its start.
      for (double way = -5; way < 5 + by; way += by) {
        const double high = std::max(0.0, 5 - std::abs(way));
        app.drag_to_ray(head, {0.3 * high, top + high, 0}, {0, 0, 1});
      }
      EXPECT_LT(length(foot->at - start), 1e-4) << top << " by " << by;
    }
}

}  // namespace
