#include "values/motion_space.h"

#include <gtest/gtest.h>

// A body that is held at one point after the other: it turns about the first, then about the line through
// both, and a third one beside that holds it.
TEST(motion_space, what_is_left_keeps_all_points_still) {
  constexpr HXL3_vec_3d points[] = {{3, -1, 2}, {4, 5, 1}, {0, 2, 7}};
  constexpr int freedoms[] = {3, 1, 0};
  HXL3_motion_space left = HXL3_motion_space::of_free_body();
  for (int held = 0; held < 3; ++held) {
    const auto shift_at = [&points](int i) {
      return [place = points[i]](const HXL3_small_motion& m) {
        return HXL3_small_motion{{}, m.shift + cross(m.turn, place)};
      };
    };
    left = left.where_vanishes(shift_at(held));
    ASSERT_EQ(left.freedoms(), freedoms[held]);
    for (const HXL3_small_motion& a : left.basis()) {
      for (int i = 0; i <= held; ++i) EXPECT_NEAR(length(shift_at(i)(a)), 0.0, 1e-12);
      for (const HXL3_small_motion& b : left.basis()) EXPECT_NEAR(dot(a, b), &a == &b ? 1.0 : 0.0, 1e-12);
    }
  }
}
