#include <gtest/gtest.h>

#include "application/application.h"

namespace {

// Pipes lie on a floor, each beside the one before it. To touch that, they needn't cross the floor.
TEST(shift_across, leaves_pipes_above_their_floor) {
  application app;
  auto *floor = app.fixed(app.plane({}, {0, 0, 1})), *last = app.fixed(app.cylinder({0, 0, 1}, {1, 0, 0}, 1));
  for (auto* pipe : {app.cylinder({0.0378, 2.0696, 0.9981}, unit({1, -0.0007, -0.0053}), 1),
                     app.cylinder({-0.0594, 3.9528, 0.9786}, unit({0.9993, -0.0165, 0.0323}), 1),
                     app.cylinder({0.0955, 6.0924, 1.0222}, unit({0.9998, -0.0173, 0.0098}), 1)}) {
    app.radius(pipe, 1);
    app.tangent(floor, pipe);
    app.tangent(last, pipe);
    last = pipe;
  }
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  for (const auto& each : app.geometries()) EXPECT_GE(each.at.z, 0);
}

}  // namespace
