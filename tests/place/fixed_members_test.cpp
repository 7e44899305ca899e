// Free bodies with a fixed member can only turn about it, or slide along it.

#include <gtest/gtest.h>

#include "application/application.h"
#include "interface/enumeration_names.h"

namespace {

using in_memory::geometry;

const vec z{0, 0, 1};

// A kind other than point or line gives a plane. The result is in no set yet. Each test puts it
// into one, whose other members can then turn about the point, turn about and slide along the
// line, or slide in the plane.
geometry* pivot(application& app, HXL3_g_type kind, const vec& at) {
  return app.fixed(kind == HXL3_POINT  ? app.point(at)
                   : kind == HXL3_LINE ? app.line(at, z)
                                       : app.plane(at, z));
}

// gtest makes a new fixture for each test and kind, so none of them sees the geometry of another.
class fixed_member : public testing::TestWithParam<HXL3_g_type> {
 protected:
  application app;
};

TEST_P(fixed_member, stays_when_its_body_is_mated_to_a_free_one) {
  auto *ball = app.sphere({1, 0, 0}, 1), *other = app.sphere({0, 0.5, 0.2}, 1);
  app.set({pivot(app, GetParam(), {3, 0, 0}), ball, app.point({1, 5, 1})});
  app.set({other, app.point({-3, 1, 0}), app.point({-2, -4, 1})});
  app.tangent(ball, other);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

TEST_P(fixed_member, stays_when_its_body_hangs_on_rods) {
  auto* body = app.set({pivot(app, GetParam(), {})});
  for (int i : {0, 1}) {
    auto *hook = app.fixed(app.point({2, 5.0 * i, 6})), *eye = app.point({4, 3.0 * i, 1});
    // The length is taken before the eye is turned by 0.1 about z through the pivot, so turning
    // the body back by 0.1 is a solution that all three kinds allow.
    app.distance(hook, eye, length(hook->at - eye->at));
    eye->move(motion::rotation({}, z, 0.1));
    app.move_to_set(eye, body);
  }
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

TEST_P(fixed_member, stays_when_a_rod_joins_two_such_bodies) {
  auto *one = app.point({2, 1, 1}), *other = app.point({4, 1, 1});
  app.set({pivot(app, GetParam(), {}), one});
  app.set({pivot(app, GetParam(), {6, 0, 0}), other});
  app.distance(one, other, 2.5);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

// Another part is joined to it, so the group could come as one body.
TEST_P(fixed_member, stays_when_its_body_is_mated_later) {
  auto *hook = app.point({5, 0, 0}), *part = app.point({6, 1, 0});
  app.set({pivot(app, GetParam(), {}), hook});
  app.set({part, app.point({7, 1, 0})});
  app.coincident(part, hook);
  app.evaluate();
  // The hook stays 5 from a point or line as pivot, and this line passes at 5 as well. So there
  // the hook has one place to go, (0, 5, 0), a quarter turn away.
  app.coincident(hook, app.fixed(app.line({0, 5, 0}, {1, 0, 0})));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

TEST(fixed_floor, is_slid_along_without_a_turn) {
  for (const double way : {6.0, 10.0, 30.0}) {
    application app;
    geometry *floor = app.plane({}, z), *edge = app.line({10, 0, 0}, {0, 1, 0}), *corner = app.point({});
    app.set({floor, edge, corner});
    app.fixed(floor);
    app.distance(corner, app.fixed(app.point({-3, 3, 0})), way);
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    // The distance could also be reached with some turn about the floor's normal, so it takes this
    // check to see that the body just slid.
    EXPECT_NEAR(edge->along.y, 1, 1e-9) << way;
  }
}

// Two redundant distances leave all bodies to a simultaneous solve.
TEST_P(fixed_member, stays_when_bodies_are_placed_together) {
  auto *ball = app.sphere({1, 0.3, 0.2}, 1), *other = app.sphere({1, 3, 0}, 1);
  app.set({pivot(app, GetParam(), {}), ball, app.point({1, 1, 1})});
  app.set({other, app.point({1, 5, 1}), app.point({-2, 4, 1})});
  for (int i = 0; i < 2; ++i) app.distance(ball, other, 3);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

// Along a plane it can slide there. About a point or line it is out of reach.
TEST_P(fixed_member, stays_when_its_body_is_asked_too_far) {
  auto *held = pivot(app, GetParam(), {}), *hook = app.point({5, 0, 0}), *ring = app.point({7, 0, 0});
  app.set({held, hook});
  app.coincident(ring, app.fixed(app.line({7, 0, 0}, z)));
  auto* hung = app.coincident(hook, ring);
  app.evaluate();
  EXPECT_FALSE(held->is_moved_while_fixed);
  // The hook stays 5 from the point or line, but the ring's line is 7 away from both. Only the
  // body on a plane gets there, by sliding 2 along x. As two truth values are compared, the others
  // are required to fail.
  EXPECT_EQ(app.status(hung) == HXL3_D_SOLVED, GetParam() == HXL3_PLANE);
}

TEST_P(fixed_member, stays_when_a_shift_would_be_enough) {
  auto *held = pivot(app, GetParam(), {}), *hook = app.point({5, 0, 0});
  app.set({held, hook});
  app.coincident(hook, app.fixed(app.plane({1, 1, 0.7}, z)));
  app.evaluate();
  // Lifting the body by 0.7 suits the line. The point needs a turn instead, and with the plane the
  // hook can't leave z = 0 at all. So the test doesn't ask for a solution, just that the held
  // member stayed.
  EXPECT_FALSE(held->is_moved_while_fixed);
}

TEST_P(fixed_member, stays_when_its_body_belongs_beside_far_walls) {
  auto *held = pivot(app, GetParam(), {}), *hook = app.point({5, 4, 0}),
       *side = app.plane(hook->at, {0, 1, 0});
  app.set({held, hook, side});
  auto *back = app.fixed(app.plane({0, 16, 0}, {0, 1, 0})),
       *wall = app.fixed(app.plane({9, 0, 0}, {1, 0, 0}));
  // This needs the hook at y = 13 or 19. It is 6.4 from the pivot, so a point or line keeps it out
  // of reach, while a plane lets the body slide there.
  app.distance(hook, back, 3);
  app.distance(side, back, 3);
  app.distance(hook, wall, 3);
  app.evaluate();
  EXPECT_FALSE(held->is_moved_while_fixed);
}

TEST_P(fixed_member, stays_when_a_neighbour_is_moved) {
  auto *held = pivot(app, GetParam(), {}), *side = app.plane({5, 4, 0}, {0, 1, 0});
  auto* neighbour = app.plane({4, -6, 5}, {1, 0, 0});
  app.set({held, side});
  app.coincident(side, neighbour);
  app.move_and_evaluate(neighbour, motion::translation({-1, 2, -0.5}));
  EXPECT_TRUE(app.satisfied());
}

TEST_P(fixed_member, stays_when_a_distance_may_be_any) {
  auto *hook = app.point({5, 0, 0}), *eye = app.point({9, 1, 0});
  app.set({pivot(app, GetParam(), {}), hook});
  app.value_of(app.distance(hook, eye, 3));
  app.coincident(eye, app.point({0, 9, 0}));
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

TEST(fixed_curve, holds_its_body_when_that_is_asked_away) {
  application app;
  auto *wire = app.fixed(app.curve(in_memory::along_x)), *hook = app.point({5, 0, 0});
  app.set({wire, hook});
  auto* asked = app.distance(hook, app.fixed(app.point({7, 0, 0})), 1);
  app.evaluate();
  EXPECT_FALSE(wire->is_moved_while_fixed);
  // Unlike a point, line or plane, a fixed curve leaves its body no freedom: the hook counts as
  // fixed itself, and its distance stays at 2 instead of 1.
  EXPECT_EQ(app.status(hook), HXL3_G_FIXED);
  EXPECT_NE(app.status(asked), HXL3_D_SOLVED);
}

TEST(fixed_curve, can_leave_it_to_its_body_to_be_fixed) {
  application app;
  auto *wire = app.fixed(app.curve(in_memory::along_x)), *frame = app.set({wire});
  app.evaluate();
  app.fixed(frame);
  app.free(wire);
  app.evaluate();
  EXPECT_EQ(app.status(frame), HXL3_G_FIXED);
}

TEST(fixed_curve, holds_its_body_when_that_is_dragged) {
  const vec x{1, 0, 0};
  for (const HXL3_g_type kind : {HXL3_SPLINE_CURVE, HXL3_TORUS, HXL3_CONE}) {
    SCOPED_TRACE(HXL3_name_of(kind));
    application app;
    auto* held = app.fixed(kind == HXL3_TORUS  ? app.torus({}, z, 4, 1)
                           : kind == HXL3_CONE ? app.cone({}, z, 1, 0.5)
                                               : app.spline({.points = {{}, x, {2, 1, 0}, {3, 3, 0}}}));
    auto* hook = app.point(5 * x);
    app.set({held, hook});
    app.drag({hook}, motion::translation({1, 2, 3}));
    EXPECT_FALSE(held->is_moved_while_fixed);
    // A torus or cone looks the same after a turn about its axis, yet the body mustn't use that to
    // follow the drag.
    EXPECT_LT(length(hook->at - 5 * x), 1e-9);
  }
}

TEST_P(fixed_member, stays_though_more_pull_at_its_body) {
  geometry *held = pivot(app, GetParam(), {}), *hook = app.point({1, 0, 0});
  app.set({held, hook, app.point({0, 3, 1})});
  geometry* far = app.fixed(app.point({9, 2, 7}));
  // Out of reach for all kinds: far is 11.6 from the point and 9.2 from the line, where the hook
  // is 1 from both, and it is 7 above the plane that the hook lies in.
  for (int i = 0; i < 3; ++i) app.coincident(hook, far);
  app.evaluate();
  EXPECT_FALSE(held->is_moved_while_fixed);
  EXPECT_FALSE(app.satisfied());
}

// gtest makes these names part of the test names, so they have to differ and consist of letters,
// digits and underscores.
INSTANTIATE_TEST_SUITE_P(of, fixed_member, testing::Values(HXL3_POINT, HXL3_LINE, HXL3_PLANE),
                         [](const auto& kind) { return HXL3_name_of(kind.param); });

}  // namespace
