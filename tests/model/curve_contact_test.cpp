/*
 * Searches for a place where two curves touch with a common tangent. Each case pairs the parabola
 * y = x² with another curve and starts from rough places near the origin, where the contacts lie.
 * On success both help points move to the contact; otherwise the first one keeps its parameter.
 */
#include "model/curve_contact.h"

#include <gtest/gtest.h>

#include "support/dimension_fixture.h"

namespace {

class curve_contact : public dimension_fixture {};

in_memory::curve_point parabola(double t) { return {{t, t * t, 0}, {1, 2 * t, 0}, {0, 2, 0}}; }
// At t = 0 its tangent is (-1, 0, 0), opposite to that of the parabola, which still counts as a
// common tangent.
in_memory::curve_point lifted_parabola(double t) { return {{-t, 0, t * t}, {-1, 0, 2 * t}, {0, 0, 2}}; }

TEST_F(curve_contact, has_a_common_tangent) {
  auto* curve = app.curve(parabola, {-3, 3});
  const struct {
    const char* description;
    application::geometry* other;
    bool touches;
  } cases[] = {
      {"line below it", app.line({5, 0, 0}, {1, 0, 0}), true},
      {"line that cuts off less than the resolution", app.line({5, 5e-9, 0}, {1, 0, 0}), true},
      {"line that cuts off more", app.line({5, 2e-8, 0}, {1, 0, 0}), false},
      {"line that crosses it", app.line({0, 0, 0}, {1, 0, 0.001}), false},
      {"circle in its bend", app.circle({0, 0.3, 0}, {0, 0, 1}, 0.3), true},
      {"circle across its plane", app.circle({0, 0, 2}, {0, 1, 0}, 2), true},
      {"curve that comes the other way", app.curve(lifted_parabola, {-3, 3}), true},
  };
  const HXL3_geometry& g = known(curve);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.description);
    const HXL3_geometry& other = known(c.other);
    HXL3_help_point place(g), other_place(other);
    place.set_parameter(0.1);
    other_place.set_point({0.05, 0, 0});
    EXPECT_EQ(HXL3_find_curve_contact(g, place, other, other_place), c.touches);
    EXPECT_NEAR(place.parameter(), c.touches ? 0 : 0.1, 1e-8);
    EXPECT_EQ(coincident(place.point(), other_place.point()), c.touches);
  }
}

}  // namespace
