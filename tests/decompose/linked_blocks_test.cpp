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

}  // namespace
