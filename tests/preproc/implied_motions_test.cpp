#include "preproc/implied_motions.h"

#include <gtest/gtest.h>

#include <vector>

#include "application/application.h"
#include "linked/linked_nodes.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"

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

// A drawer lies on a frame and on a rail that is screwed to it. The frame is free, but counts as known.
TEST(implied_motions, are_none_for_a_body_on_a_known_one) {
  application app;
  const vec y{0, 1, 0};
  in_memory::geometry *frame[3], *rail[3], *base = app.plane({}, z), *side = app.plane({}, x),
                                           *knob = app.point({});
  std::vector<in_memory::dimension*> mates{};
  for (int i = 0; i < 3; ++i) {
    const vec normals[] = {x, y, z};
    frame[i] = app.plane({}, normals[i]), rail[i] = app.plane({}, normals[i]);
    mates.push_back(app.coincident(rail[i], frame[i]));
  }
  mates.push_back(app.coincident(base, frame[2]));
  mates.push_back(app.coincident(side, rail[0]));
  app.set({frame[0], frame[1], frame[2]});
  auto *fastened = app.set({rail[0], rail[1], rail[2]}), *drawer = app.set({base, side, knob});
  app.evaluate();

  HXL3_linked_nodes linked{{app.node(drawer), app.node(fastened)}, {}};
  for (in_memory::dimension* each : mates) linked.constraints.push_back(app.node(each));
  const auto found = HXL3_find_implied_motions(linked);
  ASSERT_TRUE(found);
  ASSERT_EQ(found->size(), 1u);
  EXPECT_EQ(found->front().node, app.node(knob));
}

}  // namespace
