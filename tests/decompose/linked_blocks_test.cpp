#include <gtest/gtest.h>

#include <utility>
#include <vector>

#include "application/application.h"

namespace {

// Two loops of perpendicular plates, drawn parallel, share the second plate. Where that has to rotate, the
// loops would follow it far along the row.
TEST(linked_blocks, stay_in_place_when_the_plate_between_them_rotates) {
  application app;
  std::vector<application::geometry*> plates, marks;
  for (int i = 0; i < 6; ++i) {
    const vec at{4.0 * i, 0, 0}, mark = at + vec{0, 3, 0};
    plates.push_back(app.plane(at, {1, 0, 0}));
    marks.push_back(app.point(mark));
    app.set({plates.back(), marks.back(), app.point(at + vec{0, 0, 3})});
  }
  for (const auto& [i, k] : {std::pair(0, 1), {1, 2}, {1, 3}, {3, 4}, {1, 5}, {4, 2}, {0, 5}})
    app.perpendicular(plates[i], plates[k]);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  double motion = 0;
  for (int i = 0; i < 6; ++i) motion += length(marks[i]->at - vec{4.0 * i, 3, 0});
  EXPECT_LT(motion, 20);
}

// A post on a floor, and an arm around it. Only a long search for both finds where their edges are parallel,
// and it may lift the post off the floor.
TEST(linked_blocks, return_to_the_floor_on_which_they_stand) {
  const vec x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
  for (const auto& [post_turned, arm_turned] : {std::pair(0.25, 0.95), {0.5, 1.0}, {1.5, 2.2}}) {
    application app;
    const motion post = motion::rotation({}, z, post_turned), arm = motion::rotation({}, z, arm_turned);
    auto *floor = app.fixed(app.plane({}, z)), *foot = app.plane({}, -z);
    auto *axis = app.line({}, z), *hole = app.line({}, z);
    app.set({foot, axis});
    app.set({hole});
    app.coincident(floor, foot);
    app.coincident(axis, hole);
    const auto add_edges = [&](const vec& on_post, const vec& on_arm, const vec& along) {
      auto *first = app.line(post(on_post), post.turn(along)),
           *second = app.line(arm(on_arm), arm.turn(along));
      app.move_to_set(first, foot->set);
      app.move_to_set(second, hole->set);
      app.distance(first, second, length(on_arm - on_post));
    };
    add_edges(4 * y, 4 * y + 3 * z, x);
    add_edges(5 * x, 5 * x + 2 * z, y);
    add_edges(3 * y, 3 * y + 4 * x, z);
    app.evaluate();
    EXPECT_TRUE(app.satisfied()) << post_turned;
  }
}

}  // namespace
