#include <gtest/gtest.h>

#include "application/application.h"

namespace {

const vec x{1, 0, 0}, z{0, 0, 1};

// What hangs on a loose body goes with it, but for what that can't lead away.
TEST(implied_motions, are_passed_on) {
  application app;
  auto *floor = app.fixed(app.plane({}, z)), *foot = app.plane({}, z), *top = app.plane(2 * z, z),
       *pin = app.line({}, z), *lid = app.plane(2 * z, z), *hole = app.line({}, z),
       *lamp = app.point(x + 2 * z);
  app.set({foot, top, pin});
  app.set({lid, hole, lamp});
  app.coincident(foot, floor);
  app.coincident(lid, top);
  app.coincident(hole, pin);
  app.evaluate();
  for (auto* each : {foot, top, lid}) EXPECT_EQ(app.status(each), HXL3_G_WELL_DEFINED);
  for (auto* each : {pin, hole, lamp}) EXPECT_EQ(app.status(each), HXL3_G_UNDER_DEFINED);
}

}  // namespace
