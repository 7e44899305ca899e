#include <gtest/gtest.h>

#include "application/application.h"

namespace {

// The axis belongs to the arm, and nothing holds it perpendicular to the base.
TEST(angle_row, holds_an_angle_while_its_axis_tilts) {
  application app;
  auto *base = app.fixed(app.line({}, {1, 0, 0})), *arm = app.line({0, 0, 1}, {std::cos(2), std::sin(2), 0}),
       *axis = app.line({0, 0, 2}, {0, 0, 1}), *joint = app.point({3, 0, 0}), *tip = app.point({0, 2, 0});
  app.set({arm, axis, joint, tip});
  auto* angle = app.angle(base, arm, 2)->about(axis);
  app.distance(joint, app.fixed(app.point({3, 0, -1})), 1);
  app.evaluate();
  app.drag({tip}, motion::translation({1, -1, 1.5}));
  EXPECT_GT(std::abs(dot(axis->along, base->along)), 0.1);
  EXPECT_TRUE(app.satisfied(angle));
}

// The axis belongs to the arm, and leans against the base. The angle was satisfied so.
TEST(angle_row, takes_a_new_value_by_a_small_rotation) {
  application app;
  auto *base = app.fixed(app.line({}, {1, 0, 0})), *arm = app.line({}, {0.6, 0.8, 0}),
       *axis = app.line({}, unit({0.8, -0.6, 1}));
  app.set({arm, axis});
  auto* angle = app.angle(base, arm, std::acos(0.6))->about(axis);
  app.evaluate();
  const vec before = arm->along;
  angle->value += 0.05;
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_NEAR(std::acos(dot(arm->along, before)), 0.05, 1e-3);
}

}  // namespace
