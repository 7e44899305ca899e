// Mechanisms that are dragged in many small steps, judged by where they have to be.

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "application/application.h"

namespace {

using in_memory::geometry;

const vec up = {0, 0, 1};

void expect_near(const vec& found, const vec& expected, double tolerance = 1e-6) {
  EXPECT_LE(length(found - expected), tolerance)
      << "at (" << found.x << ", " << found.y << ", " << found.z << ") instead of (" << expected.x << ", "
      << expected.y << ", " << expected.z << ")";
}

TEST(drag, counts_a_motion_from_where_the_drag_began) {
  application app;
  geometry* point = app.point({1, 2, 3});
  for (int i = 1; i <= 3; ++i) {
    EXPECT_TRUE(app.drag({point}, motion::translation({1.0 * i, 0, 0})));
    expect_near(point->at, {1.0 + i, 2, 3});
  }
  EXPECT_TRUE(app.drag({point}, motion::translation({3, 0, 0})));
  expect_near(point->at, {4, 2, 3});

  app.undo(HXL3_UNDO_TO_INITIAL);
  expect_near(point->at, {1, 2, 3});
  EXPECT_TRUE(app.drag({point}, motion::translation({5, 0, 0})));
  expect_near(point->at, {6, 2, 3});
}

// A body that can only turn about the z axis.
struct hinged_body {
  application app;
  geometry *axle = app.line({0, 0, 0}, up), *face = app.plane({0, 0, 0}, up), *handle = app.point({5, 0, 0});
  geometry* body = app.set({axle, face, handle});

  hinged_body() {
    app.coincident(axle, app.fixed(app.line({0, 0, 0}, up)));
    app.coincident(face, app.fixed(app.plane({0, 0, 0}, up)));
  }
  double angle() const { return std::atan2(handle->at.y, handle->at.x); }
};

TEST(drag, turns_a_crank_all_the_way_round) {
  hinged_body crank;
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
    EXPECT_TRUE(pushed.app.drag({pushed.body}, motion::translation({0, 0.2 * i, 0})));
    EXPECT_GT(pushed.angle(), last);
    last = pushed.angle();
    EXPECT_TRUE(turned.app.drag({turned.body}, motion::rotation({100, 0, 0}, up, 0.1 * i)));
    EXPECT_NEAR(turned.angle(), 0.1 * i, 1e-8);
  }
  EXPECT_TRUE(pushed.app.satisfied());
  EXPECT_TRUE(turned.app.satisfied());

  // The option is another one, but the drag goes on, and its hinge is where this motion takes it.
  const motion about_hinge = motion::rotation({0, 0, 0}, up, 0.5),
               elsewhere = motion::rotation({1, 0, 0}, up, 0.5);
  const auto is_there = [&](const motion& asked) {
    return turned.app.drag({turned.body}, asked, HXL3_DRAG_MINIMUM_MOVE, HXL3_DRAG_SPECIFIC);
  };
  EXPECT_TRUE(is_there(about_hinge));
  EXPECT_FALSE(is_there(elsewhere));
}

TEST(drag, takes_fixed_geometry_where_it_is_asked_to) {
  application app;
  geometry *hook = app.fixed(app.point({0, 0, 0})), *hanging = app.point({3, 0, 0});
  app.distance(hook, hanging, 3);
  for (int i = 1; i <= 10; ++i) {
    EXPECT_TRUE(app.drag({hook}, motion::translation({0, 1.0 * i, 0})));
    expect_near(hook->at, {0, 1.0 * i, 0});
    EXPECT_TRUE(app.satisfied());
  }
  EXPECT_EQ(app.status(hook), HXL3_G_FIXED);
}

TEST(drag, swings_a_body_about_its_fixed_member) {
  application app;
  geometry *pivot = app.fixed(app.point({0, 0, 0})), *end = app.point({3, 0, 0}),
           *pulled = app.point({5, 0, 0});
  app.set({pivot, end});
  app.distance(end, pulled, 2);
  for (int i = 1; i <= 5; ++i) {
    EXPECT_TRUE(app.drag({pulled}, motion::translation({0, 0.2 * i, 0})));
    EXPECT_GT(end->at.y, 0.1 * i);
    EXPECT_TRUE(app.satisfied());
  }
}

TEST(drag, refuses_what_is_no_rigid_motion) {
  application app;
  geometry* point = app.point({1, 2, 3});
  motion stretch;
  stretch.rows[0] = {2, 0, 0};
  EXPECT_FALSE(app.drag({point}, stretch));
  EXPECT_FALSE(app.drag({}, motion::translation({1, 0, 0})));
  EXPECT_FALSE(app.drag_to_ray(point, {0, 0, 0}, {0, 0, 0}));
  expect_near(point->at, {1, 2, 3});
}

TEST(drag, slides_a_body_whose_only_side_is_in_its_place) {
  application app;
  geometry* bottom = app.plane({0, 0, 0}, up);
  geometry* box = app.set({bottom});
  app.coincident(bottom, app.fixed(app.plane({0, 0, 0}, up)));
  EXPECT_TRUE(app.drag({box}, motion::translation({1, 2, 0})));
  expect_near(bottom->at, {1, 2, 0});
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
    expect_near({hand->at.x, hand->at.y, 0}, length(there) < reach ? there : reach * unit(there), 1e-4);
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
  app.linear({{1, app.value_of(angles[0])}, {-2, app.value_of(angles[1])}});
  for (int i = 0; i <= 20; ++i) {
    const double angle = 0.1 * i;
    EXPECT_TRUE(app.drag_to_ray(bodies[0], {3 * std::cos(angle), 3 * std::sin(angle), 0}, up));
    expect_near(handles[1]->at, {10 + 3 * std::cos(0.5 * angle), 3 * std::sin(0.5 * angle), 0});
    EXPECT_TRUE(app.satisfied());
  }
}

TEST(move_and_evaluate, starts_from_where_geometry_is_asked_to_be) {
  application app;
  geometry* point = app.point({3, 0, 0});
  app.distance(point, app.fixed(app.point({0, 0, 0})), 3);
  EXPECT_EQ(app.move_and_evaluate(point, motion::translation({-3, 3, 0})), HXL3_M_AND_E_SUCCEEDED_EXACTLY);
  expect_near(point->at, {0, 3, 0});
  EXPECT_EQ(app.move_and_evaluate(point, motion::translation({0, 3, 0})), HXL3_M_AND_E_SUCCEEDED);
  expect_near(point->at, {0, 3, 0});
}

TEST(move_and_evaluate, turns_a_body_about_its_fixed_member) {
  application app;
  geometry *pivot = app.fixed(app.point({0, 0, 0})), *end = app.point({3, 0, 0}),
           *hung = app.point({5, 0, 0});
  geometry* bar = app.set({pivot, end});
  app.distance(end, hung, 2);
  app.move_and_evaluate(bar, motion::translation({0, 1, 0}));
  EXPECT_TRUE(app.satisfied());
}

TEST(move_and_evaluate, knows_what_is_free_beside_a_contradiction) {
  application app;
  geometry *moved = app.point({0, 0, 0}), *next = app.point({3, 0, 0}), *torn = app.point({6, 0, 0});
  app.distance(moved, next, 3);
  app.distance(next, torn, 3);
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
    if (is_determined)
      app.fixed(bar->members.back());
    else
      app.distance(end, app.fixed(app.point({9, 0, 0})), 1);
    app.move_and_evaluate(bar, motion::translation({0, 1, 0}));
    expect_near(end->at, {3, 0, 0});
  }
}

}  // namespace
