// Models in which places on a curve or surface are held, or equal to one another.

#include <gtest/gtest.h>

#include <cmath>

#include "application/application.h"

namespace {

using geometry = in_memory::geometry;

// A helix of radius 2 that rises 0.5 per radian, with its first and second derivatives.
in_memory::curve_point helix(double t) {
  return {{2 * std::cos(t), 2 * std::sin(t), 0.5 * t},
          {-2 * std::sin(t), 2 * std::cos(t), 0.5},
          {-2 * std::cos(t), -2 * std::sin(t), 0}};
}
// The derivatives follow the point in the order u, v, uu, uv, vv; the last is zero because the
// height is linear in v.
in_memory::surface_point bowl(double u, double v) {
  return {{u, v, 0.2 * u * u + 0.1 * u * v},
          {1, 0, 0.4 * u + 0.1 * v},
          {0, 1, 0.1 * u},
          {0, 0, 0.4},
          {0, 0, 0.1},
          {}};
}

// Two things that meet a shape at one place, one of them a little off it.
struct two_contacts {
  enum kind { on_curve, on_sweep, on_surface };

  two_contacts(kind of_shape, bool touches)
      : shape(of_shape == on_curve   ? app.curve(helix, {-3, 3})
              : of_shape == on_sweep ? app.sweep(helix, {0, 0, 1}, {-3, 3})
                                     : app.surface(bowl, {-3, 3}, {-3, 3})) {
    const vec at = of_shape == on_surface ? bowl(0.5, 0.3).point : helix(0.5).point;
    const vec off = {0.05, -0.04, 0.06};
    // Only the surface needs a second parameter; on the curve and the sweep the place is given by
    // the first alone.
    const double v = of_shape == on_surface ? 0.3 : 0;
    point = app.point(at);
    // The sphere's centre starts sqrt(0.17), about 0.41, from the place on the shape, close to its
    // radius of 0.4 but not quite touching.
    other = touches ? app.sphere(at + vec{0.3, 0.2, 0.2}, 0.4) : app.point(at + off);
    of_point = app.coincident(point, shape)->to_parameter(shape, 0.5, v);
    // Starts at 0.55 against the 0.5 of the point, so tying the two leaves the solver a real gap
    // to close.
    of_other =
        (touches ? app.tangent(other, shape) : app.coincident(other, shape))->to_parameter(shape, 0.55, v);
    if (touches) app.radius(other, 0.4);
  }
  // Kept apart from the constructor so that a test can evaluate or hold parameters first; until it
  // is called, equal is null.
  void tie() {
    equal = app.equal_parameter(app.parameter_of(of_point, shape), app.parameter_of(of_other, shape));
  }

  // Has to stay the first member, since the shape is made through it while the members are being
  // initialized in this order.
  application app;
  geometry *shape, *point, *other;
  application::dimension *of_point, *of_other, *equal = nullptr;
};

TEST(equal_parameters, hold_whatever_is_fixed) {
  for (auto kind : {two_contacts::on_curve, two_contacts::on_sweep, two_contacts::on_surface})
    for (const bool touches : {false, true})
      for (const bool is_shape_fixed : {false, true})
        for (const bool is_point_fixed : {false, true}) {
          // Names the failing one of the 24 combinations, each of which builds a model of its own.
          SCOPED_TRACE(testing::Message() << kind << touches << is_shape_fixed << is_point_fixed);
          two_contacts model(kind, touches);
          model.tie();
          if (is_shape_fixed) model.app.fixed(model.shape);
          if (is_point_fixed) model.app.fixed(model.point);
          model.app.evaluate();
          EXPECT_TRUE(model.app.satisfied());
          EXPECT_EQ(model.app.status(model.equal), HXL3_D_SOLVED);
        }
}

TEST(equal_parameters, take_freedoms) {
  const auto constrained = [](application& app) {
    int all = 0, taken = 0, rigid = 0;
    HXL3_constraint_balance(app.system(), &all, &taken, &rigid);
    return taken;
  };
  two_contacts model(two_contacts::on_curve, false);
  application& app = model.app;
  app.fixed(model.shape);
  app.evaluate();
  // Two points have 6 freedoms, and lying on a fixed curve takes 2 from each, which leaves each
  // one free to slide.
  EXPECT_EQ(constrained(app), 4);
  EXPECT_EQ(app.status(model.other), HXL3_G_UNDER_DEFINED);
  model.tie();
  app.evaluate();
  // The tie takes one more, so the points can now only slide together.
  EXPECT_EQ(constrained(app), 5);
  EXPECT_EQ(app.status(model.other), HXL3_G_UNDER_DEFINED);
  app.fixed(app.parameter_of(model.of_point, model.shape));
  app.evaluate();
  // Holding one parameter takes the last freedom, and through the tie it settles the other point
  // too.
  EXPECT_EQ(constrained(app), 6);
  EXPECT_EQ(app.status(model.other), HXL3_G_WELL_DEFINED);
}

TEST(equal_parameters, are_kept_by_a_drag) {
  two_contacts model(two_contacts::on_curve, false);
  model.tie();
  model.app.fixed(model.shape);
  model.app.evaluate();
  for (int step = 1; step <= 4; ++step) {
    // Taken anew at each step, so the other point has to follow every drag and not just the first.
    const vec before = model.other->at;
    EXPECT_TRUE(model.app.drag({model.point}, motion::translation(step * vec{0.1, 0.5, 0.1})));
    EXPECT_TRUE(model.app.satisfied());
    EXPECT_GT(length(model.other->at - before), 0.01);
  }
}

// What is held at two places can't have one parameter, unless the two are the same.
TEST(equal_parameters, may_be_held_twice_at_one_place) {
  for (const double second : {0.5, 0.6}) {
    two_contacts model(two_contacts::on_curve, false);
    // Replaces the 0.55 from the constructor; the parameters are then fixed at 0.5 and at this
    // value before they are tied.
    model.of_other->to_parameter(model.shape, second);
    for (auto* contact : {model.of_point, model.of_other})
      model.app.fixed(model.app.parameter_of(contact, model.shape));
    model.tie();
    model.app.evaluate();
    // Expects a solution exactly when both are held at 0.5: there the tie adds nothing new, while
    // 0.5 and 0.6 contradict it.
    EXPECT_EQ(model.app.status(model.equal) == HXL3_D_SOLVED, second == 0.5);
    EXPECT_EQ(bool(model.app.satisfied()), second == 0.5);
  }
}

}  // namespace
