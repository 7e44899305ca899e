/*
 * Checks angles that are measured about an axis where the axis isn't held perpendicular to both
 * sides, or where parts are solved again after an undo. Each test builds a model in which
 * geometries are tied together by set, evaluates it, changes it by a drag, a new value or an undo,
 * and evaluates again. They check that the angle holds, and also that the parts took no needless
 * way there.
 */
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
  // The axis starts perpendicular to the base, where this product is 0. If it hadn't tilted, the
  // angle would be satisfied for a trivial reason.
  EXPECT_GT(std::abs(dot(axis->along, base->along)), 0.1);
  EXPECT_TRUE(app.satisfied(angle));
}

// The axis belongs to the arm, and leans against the base. The angle was satisfied so.
TEST(angle_row, takes_a_new_value_by_a_small_rotation) {
  application app;
  // The axis is perpendicular to the arm (0.48 - 0.48 = 0) but not to the base, where the product
  // is 0.8 / sqrt(2), about 0.57. The angle starts out met, as the arm's x is 0.6.
  auto *base = app.fixed(app.line({}, {1, 0, 0})), *arm = app.line({}, {0.6, 0.8, 0}),
       *axis = app.line({}, unit({0.8, -0.6, 1}));
  app.set({arm, axis});
  auto* angle = app.angle(base, arm, std::acos(0.6))->about(axis);
  app.evaluate();
  const vec before = arm->along;
  angle->value += 0.05;
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
  // A change of 0.05 in the value may turn the arm by about as much, but must not throw it over to
  // another solution.
  EXPECT_NEAR(std::acos(dot(arm->along, before)), 0.05, 1e-3);
}

// Two boxes were drawn leaning, and were placed one after the other.
TEST(angle_row, keeps_parts_upright_that_are_solved_again_after_an_undo) {
  application app;
  const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
  struct box {
    application::geometry *bottom, *top, *side, *front, *axle;
  };
  const auto add_box = [&](const motion& by) {
    // Places go through the whole motion and directions only through its turn, so the five
    // geometries stay one box however it is drawn.
    const box b{app.plane(by({}), by.turn(z)), app.plane(by({0, 0, 2}), by.turn(z)),
                app.plane(by({}), by.turn(x)), app.plane(by({}), by.turn(y)),
                app.line(by({1, 1, 0}), by.turn(z))};
    app.set({b.bottom, b.top, b.side, b.front, b.axle});
    return b;
  };
  const box lower = add_box(motion::rotation({}, unit({1, 0, 1}), 1));
  app.distance(app.fixed(app.plane({}, z)), lower.bottom, 3);
  app.distance(app.fixed(app.plane({}, x)), lower.side, 3);
  app.distance(app.fixed(app.plane({}, y)), lower.front, 3);
  app.evaluate();
  const box upper = add_box(motion::translation({1, 1, 1}) * motion::rotation({}, x, 1));
  app.coincident(lower.axle, upper.axle);
  app.coincident(lower.top, upper.bottom);
  app.re_evaluate();
  app.value_of(app.angle(lower.side, upper.side, 0.5)->about(lower.axle));
  app.re_evaluate();
  app.undo();
  app.re_evaluate();
  EXPECT_TRUE(app.satisfied());
  // The constraints could also be met with a box upside down, so satisfied() alone isn't enough.
  for (const box& each : {lower, upper}) EXPECT_GT(each.bottom->along.z, 0);
}

}  // namespace
