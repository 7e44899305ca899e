/*
 * Checks comparisons of directions just inside and outside the angular resolution, and the
 * construction of normals and frames where directions nearly coincide. tilted() supplies
 * directions at a chosen multiple of that resolution from x.
 */
#include "foundation/vec_3d.h"

#include <gtest/gtest.h>

#include "support/current_system.h"
#include "support/random_values.h"

namespace {

class vectors : public testing::Test, protected current_system {
 protected:
  // The x axis, rotated by an angle in units of the angular resolution.
  HXL3_dir_3d tilted(double resolutions) const {
    // For such small angles the tangent equals the angle within rounding, so no sine or cosine is
    // needed.
    return unit({1.0, resolutions * settings.angular_resolution, 0.0});
  }
};

TEST_F(vectors, compare_directions_within_the_angular_resolution) {
  const HXL3_dir_3d x = HXL3_dir_3d::x_axis(), y = HXL3_dir_3d::y_axis();
  EXPECT_TRUE(equal(x, tilted(0.5)));
  // equal() respects the sense of a direction, while parallel() accepts the opposite one too.
  EXPECT_FALSE(equal(x, -tilted(0.5)));
  EXPECT_TRUE(parallel(x, -tilted(0.5)));
  EXPECT_FALSE(parallel(x, tilted(2)));
  EXPECT_TRUE(perpendicular(y, tilted(0.5)));
  EXPECT_FALSE(perpendicular(y, tilted(2)));
}

TEST_F(vectors, are_completed_to_a_right_handed_frame) {
  random_values random;
  // The second is the reference direction of any_perpendicular.
  for (const HXL3_dir_3d& d :
       {random.direction(), unit({1.1198765432198765, 0.22298765432198767, 0.33339876543219876}),
        HXL3_dir_3d::z_axis(), -HXL3_dir_3d::z_axis()}) {
    HXL3_dir_3d e1, e2;
    complete_frame(d, e1, e2);
    EXPECT_TRUE(perpendicular(e1, d));
    // The order of the product matters: e2 crossed with e1 would give -d, a left-handed frame.
    EXPECT_TRUE(equal(unit(cross(e1, e2)), d));
  }
}

TEST_F(vectors, have_an_accurate_normal_when_nearly_parallel) {
  HXL3_dir_3d normal;
  // The result is the sine of the angle between the directions, here three resolutions.
  EXPECT_NEAR(unit_normal(tilted(0), tilted(3), normal) / settings.angular_resolution, 3.0, 1e-9);
  EXPECT_TRUE(equal(normal, HXL3_dir_3d::z_axis()));
  // Half a resolution counts as parallel, so the normal has to come from the first direction
  // alone.
  EXPECT_TRUE(equal(common_normal(tilted(0), tilted(0.5)), any_perpendicular(tilted(0))));
}

}  // namespace
