/*
 * Checks which direction HXL3_main_axes picks across z for small sets of directions.
 */
#include "foundation/main_axes.h"

#include <gtest/gtest.h>

#include <vector>

#include "support/current_system.h"

namespace {

class main_axes : public testing::Test, protected current_system {};

const HXL3_dir_3d x = HXL3_dir_3d::x_axis(), y = HXL3_dir_3d::y_axis(), z = HXL3_dir_3d::z_axis();

TEST_F(main_axes, are_those_along_which_most_geometry_lies) {
  const HXL3_dir_3d chamfer = unit({1, 2, 0}), beside_it = unit({2, -1, 0});
  const struct {
    std::vector<HXL3_dir_3d> geometry;
    // Without a direction across z the answer is x. In the last model y and -y count as the same
    // axis, so y has two votes and beats the single chamfer.
    HXL3_dir_3d nearest_across_z;
  } models[] = {
      {{}, x}, {{z, z}, x}, {{chamfer, z}, chamfer}, {{z, beside_it}, beside_it}, {{chamfer, z, y, -y}, y}};
  for (const auto& [geometry, expected] : models)
    EXPECT_TRUE(parallel(HXL3_main_axes(geometry).perpendicular_to(z), expected))
        << &geometry - &models[0].geometry;
}

}  // namespace
