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

TEST(drag, turns_a_crank_all_the_way_round) {
  application app;
  geometry* axle = app.line({0, 0, 0}, up);
  geometry* face = app.plane({0, 0, 0}, up);
  geometry* handle = app.point({5, 0, 0});
  geometry* crank = app.set({axle, face, handle});
  app.coincident(axle, app.fixed(app.line({0, 0, 0}, up)));
  app.coincident(face, app.fixed(app.plane({0, 0, 0}, up)));
  for (int i = 0; i <= 40; ++i) {
    const double angle = 2.0 * std::numbers::pi * i / 40;
    const vec towards = {std::cos(angle), std::sin(angle), 0};
    EXPECT_TRUE(app.drag_to_ray(crank, 5.0 * towards, up));
    expect_near(handle->at, 5.0 * towards);
    EXPECT_TRUE(app.satisfied());
  }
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

}  // namespace
