#include "values/motion_space.h"

#include <gtest/gtest.h>

// One point of a body after the other is fixed. The body can rotate about the first one, then about the line
// through two, and three points fix it.
TEST(motion_space, kernel_keeps_all_fixed_points) {
  constexpr HXL3_vec_3d points[] = {{3, -1, 2}, {4, 5, 1}, {0, 2, 7}};
  constexpr int freedoms[] = {3, 1, 0};
  HXL3_motion_space motions = HXL3_motion_space::of_free_body();
  for (int last = 0; last < 3; ++last) {
    const auto motion_of_point = [&points](int i) {
      return [point = points[i]](const HXL3_small_motion& m) {
        return HXL3_small_motion{{}, m.translation + cross(m.rotation, point)};
      };
    };
    motions = motions.kernel_of(motion_of_point(last));
    ASSERT_EQ(motions.freedoms(), freedoms[last]);
    for (const HXL3_small_motion& a : motions.basis()) {
      for (int i = 0; i <= last; ++i) EXPECT_NEAR(length(motion_of_point(i)(a)), 0.0, 1e-12);
      for (const HXL3_small_motion& b : motions.basis()) EXPECT_NEAR(dot(a, b), &a == &b ? 1.0 : 0.0, 1e-12);
    }
  }
}
