#include <gtest/gtest.h>

#include "application/application.h"

namespace {

const vec x{1, 0, 0}, z{0, 0, 1};

// What hangs on a loose body goes with it, but for what that can't lead away.
TEST(implied_motions, carry_over_to_bodies_that_hang_on_others) {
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

// A lid is screwed on a wedge that a tip holds on the floor. A slider lies on both.
TEST(implied_motions, are_the_same_for_bodies_that_are_one) {
  application app;
  auto *floor = app.fixed(app.plane({}, z)), *tip = app.fixed(app.point(z));
  auto *foot = app.plane({}, z), *ramp = app.plane(z, unit(x + z)), *pin = app.line(x, z),
       *top = app.plane(2 * z, z);
  auto *hole = app.line(x, z), *rail = app.line(4 * x + 3 * z, x);
  auto *screw = app.point(3 * x), *thread = app.point(3 * x), *skid = app.plane(2 * z, z),
       *knob = app.point(5 * x + 3 * z);
  app.set({foot, ramp, pin, screw, top});
  auto* lid = app.set({hole, thread, rail});
  app.set({skid, knob});
  app.coincident(foot, floor);
  app.coincident(tip, ramp);
  app.coincident(hole, pin);
  app.coincident(thread, screw);
  app.coincident(skid, top);
  app.coincident(knob, rail);
  app.evaluate();
  EXPECT_EQ(app.status(lid), HXL3_G_UNDER_DEFINED);
}

// A ladder slides down a wall: what is above its foot, and as high as its top, rests for an instant.
TEST(implied_motions, are_found_in_the_centre_of_a_rotation) {
  application app;
  const vec y{0, 1, 0};
  auto *flat = app.plane({}, z), *foot = app.point(3 * x), *top = app.point(4 * y),
       *lamp = app.point(3 * x + 4 * y);
  app.set({flat, foot, top, lamp});
  app.coincident(flat, app.fixed(app.plane({}, z)));
  app.coincident(foot, app.fixed(app.plane({}, y)));
  app.coincident(top, app.fixed(app.plane({}, x)));
  app.evaluate();
  EXPECT_EQ(app.status(flat), HXL3_G_WELL_DEFINED);
  for (auto* each : {foot, top, lamp}) EXPECT_EQ(app.status(each), HXL3_G_UNDER_DEFINED);
}

// Shafts in bearings of one frame, whose keys look the same way.
TEST(implied_motions, are_alike_for_parallel_shafts_with_angles_between_them) {
  for (const bool is_one_held : {false, true}) {
    application app;
    const vec y{0, 1, 0};
    std::vector<in_memory::geometry*> axles, keys;
    for (int i = 0; i < 3; ++i) {
      axles.push_back(app.line(4 * i * x, y)), keys.push_back(app.plane(4 * i * x + z, z));
      app.set({axles[i], keys[i]});
      app.coincident(axles[i], app.fixed(app.line(4 * i * x, y)));
      if (i > 0) app.parallel(keys[i - 1], keys[i]);
    }
    app.parallel(keys[2], keys[0]);  // that closes anyway
    if (is_one_held) app.perpendicular(keys[1], app.fixed(app.line({}, x)));
    app.evaluate();
    for (int i = 0; i < 3; ++i) {
      EXPECT_EQ(app.status(axles[i]), HXL3_G_WELL_DEFINED) << i;
      EXPECT_EQ(app.status(keys[i]), is_one_held ? HXL3_G_WELL_DEFINED : HXL3_G_UNDER_DEFINED) << i;
    }
  }
}

}  // namespace
