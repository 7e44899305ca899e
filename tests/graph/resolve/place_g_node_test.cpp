/*
 * Solves one model with a curve and then with a surface as the carrier, and checks that a point on
 * it keeps its spot when the carrier moves. The carrier shares a set with the plane called front,
 * so the larger distance moves both.
 */
#include <gtest/gtest.h>

#include "application/application.h"
#include "nodes/quantities/r_node.h"
#include "support/graph.h"

namespace {

// A bead on a wire, a ball on a dish: whatever carries them moves by 60.
TEST(placing, takes_what_can_slide_along_with_what_carries_it) {
  const auto wire = [](double t) { return in_memory::curve_point{{t, t * t, 0}, {1, 2 * t, 0}, {0, 2, 0}}; };
  const auto dish = [](double u, double v) {
    return in_memory::surface_point{
        {u, v, u * u + v * v}, {1, 0, 2 * u}, {0, 1, 2 * v}, {0, 0, 2}, {}, {0, 0, 2}};
  };
  for (const bool is_wire : {true, false}) {
    SCOPED_TRACE(is_wire);
    application app;
    auto* carrier = is_wire ? app.curve(wire, {-3, 3}) : app.surface(dish, {-3, 3}, {-3, 3});
    auto *front = app.plane({}, {1, 0, 0}), *bead = app.point(is_wire ? vec{1, 1, 0} : vec{1, 1, 2});
    app.set({carrier, front, app.point({1, 2, 3})});
    auto* gap = app.distance(front, app.fixed(app.plane({-5, 0, 0}, {1, 0, 0})), 5);
    app.coincident(bead, carrier);
    app.evaluate();
    const vec before = bead->at;
    gap->value = 65;
    app.evaluate();
    EXPECT_TRUE(app.satisfied());
    // Other spots on the carrier would satisfy the constraints too, so satisfied() alone would not
    // show that the bead has slid.
    EXPECT_LT(length(bead->at - before - vec{60, 0, 0}), 1e-6);
  }
}

}  // namespace
