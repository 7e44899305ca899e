/*
 * Checks that a sphere is placed by a circle that lies on it, on the side where it starts, and
 * that it can take over the position and radius of a known sphere.
 */
#include <gtest/gtest.h>

#include "closed_forms/known_geometry.h"

namespace {

using kind = HXL3_g_node_type;

class sphere : public testing::Test, protected current_system {};

TEST_F(sphere, that_a_circle_lies_on_stays_on_its_side_of_it) {
  known_geometry known;
  known.add(kind::circle, {{1, 2, 3}, HXL3_dir_3d::z_axis()}, 3, HXL3_COINCIDENT, 0);
  known.add(kind::plane, {{0, 0, 0}, HXL3_dir_3d::x_axis()}, 0, HXL3_DISTANCE, 9);
  // The centre lies on the circle's axis, the root of radius² - 3² above or below height 3. Radius
  // 5 gives 3 + 4 = 7 or 3 - 4 = -1, depending on the start, and radius 3 leaves only 3 itself.
  const struct {
    HXL3_vec_3d from;
    double radius;
    double height;
  } cases[] = {{{5, 5, 9}, 5, 7}, {{5, 5, -9}, 5, -1}, {{5, 5, 9}, 3, 3}};
  for (const auto& c : cases) {
    HXL3_geometry moving(kind::sphere, HXL3_geometry_data(HXL3_ray_3d(c.from, {}), c.radius));
    HXL3_fixed_constraint_list list = known.constraints_of(moving);
    ASSERT_EQ(list.solve(), HXL3_closed_form::placed);
    EXPECT_TRUE(coincident(moving.position(), {1, 2, c.height}));
  }
  // A sphere of radius 2 can't carry a circle of radius 3.
  HXL3_geometry small(kind::sphere, HXL3_geometry_data(HXL3_ray_3d(), 2));
  HXL3_fixed_constraint_list list = known.constraints_of(small);
  EXPECT_EQ(list.solve(), HXL3_closed_form::failed);
}

TEST_F(sphere, is_placed_by_its_centre_and_takes_the_radius_of_one_it_coincides_with) {
  known_geometry known;
  known.add(kind::sphere, {{1, 2, 3}, {}}, 4, HXL3_COINCIDENT, 0);
  HXL3_geometry moving(kind::sphere, HXL3_geometry_data(HXL3_ray_3d(), 2));
  HXL3_fixed_constraint_list list(moving, true);
  const HXL3_fixed_constraint_list fixed = known.constraints_of(moving);
  // The sphere starts with radius 2, so reading 4 afterwards shows that solving changed it.
  list.add(fixed[0]);
  ASSERT_EQ(list.solve(), HXL3_closed_form::placed);
  EXPECT_TRUE(coincident(moving.position(), {1, 2, 3}));
  EXPECT_DOUBLE_EQ(moving.radius(), 4);
}

}  // namespace
