#include <gtest/gtest.h>

#include <cmath>

#include "application/application.h"

namespace {

// A line touches a circle, whose centre slides on an axis. It ends on a larger circle, and at the contact.
TEST(contradictions, are_not_told_of_a_sketch_that_finds_its_place_late) {
  for (const double radius : {5.7, 4.0, 6.3}) {
    application app;
    const vec up{0, 0, 1};
    auto* paper = app.fixed(app.plane({}, up));
    auto* axis = app.fixed(app.line({}, {0, 1, 0}));
    auto* large = app.fixed(app.circle({}, up, 20));
    auto *middle = app.point({0, -60, 0}), *top = app.point({-6, -std::sqrt(364.0), 0}),
         *contact = app.point({-6, -60, 0});
    auto* small = app.circle(middle->at, up, 6);
    auto* side = app.line(top->at, {0, -1, 0});
    for (auto* drawn : {middle, top, contact, small, side}) app.coincident(drawn, paper);
    app.concentric(middle, small);
    app.coincident(middle, axis);
    for (auto* end : {top, contact}) app.coincident(end, side);
    app.tangent(small, side);
    app.coincident(top, large);
    app.coincident(contact, small);
    auto* asked = app.radius(small, 6);
    app.evaluate();
    asked->value = radius;
    app.re_evaluate();
    EXPECT_TRUE(app.satisfied()) << radius;
  }
}

// Fixed, it no longer takes part in them.
TEST(contradictions, end_with_a_part_that_is_fixed_and_then_erased) {
  application app;
  auto* lamp = app.point({1, 0, 0});
  app.distance(lamp, app.fixed(app.point({})), 2);
  app.distance(lamp, app.fixed(app.point({10, 0, 0})), 3);
  app.evaluate();
  app.fixed(lamp);
  app.erase(lamp);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
}

}  // namespace
