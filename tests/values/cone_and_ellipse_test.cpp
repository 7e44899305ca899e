/*
 * Checks where a cone's apex lies and that a reflected ellipse stays consistent.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "support/current_system.h"
#include "values/curve_3d.h"
#include "values/surface_3d.h"

namespace {

class cone_and_ellipse : public testing::Test, protected current_system {};

TEST_F(cone_and_ellipse, cone_narrows_to_its_apex) {
  for (const double half_angle : {std::numbers::pi / 4, std::numbers::pi / 6}) {
    const HXL3_cone_3d cone({{0, 0, 0}, HXL3_dir_3d::z_axis(), 2}, std::sin(half_angle),
                            std::cos(half_angle));
    // The radius of 2 shrinks to zero over 2 / tan(half_angle): 2 below the origin for pi / 4,
    // 3.46 for pi / 6.
    EXPECT_TRUE(coincident(cone.apex(), {0, 0, -2 / std::tan(half_angle)}));
  }
}

TEST_F(cone_and_ellipse, mirrored_ellipse_keeps_its_axis_in_its_plane) {
  const HXL3_dir_3d normal = unit({1, 2, 3});
  const HXL3_ell_3d ellipse({{4, 5, 6}, normal}, {{4, 5, 6}, any_perpendicular(normal)}, 3, 2);
  // The mirror is oblique to the ellipse's plane, so the normal changes too and the axis must
  // follow it.
  const HXL3_ell_3d image = ellipse.reflect({{1, 0, 0}, unit({1, -1, 0.5})});
  EXPECT_TRUE(image.major_axis.lies_in_plane(image.plane));
  EXPECT_TRUE(image.major_axis.contains_point(image.plane.point));
}

}  // namespace
