#include "values/place_point.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "support/current_system.h"
#include "support/random_values.h"
#include "values/freedom_status.h"
#include "values/pla_3d.h"
#include "values/ray_3d.h"

namespace {

using std::numbers::pi;

constexpr double rounding = 1e-12;

class place_point : public testing::Test, protected current_system {
 protected:
  random_values random;
};

TEST_F(place_point, at_a_distance_on_its_side) {
  for (int i = 0; i < 50; ++i) {
    const HXL3_ray_3d line(random.point(), random.direction());
    const HXL3_vec_3d start = random.point();
    const double wanted = random.number(0, 5);

    HXL3_vec_3d point = start;
    HXL3_place_point_at_distance_from_point(point, line.point, wanted);
    EXPECT_NEAR(distance(point, line.point), wanted, rounding);
    EXPECT_GT(dot(point - line.point, start - line.point), 0);

    point = start;
    HXL3_place_point_at_distance_from_line(point, line, wanted);
    EXPECT_NEAR(line.distance_to_point(point), wanted, rounding);
    EXPECT_NEAR(dot(point - start, line.direction), 0, rounding);
    EXPECT_GT(dot(point - line.project(start), start - line.project(start)), 0);
  }
}

TEST_F(place_point, from_a_line_that_it_lies_on) {
  const HXL3_ray_3d line({1, 2, 3}, {0, 0, 1});
  const HXL3_dir_3d along{0, 0, 1}, across{0, 1, 0};
  HXL3_vec_3d first = line.point, second = line.point, third = line.point;
  HXL3_place_point_at_distance_from_line(first, line, 5);
  HXL3_place_point_at_distance_from_line(second, line, 5, &along);
  HXL3_place_point_at_distance_from_line(third, line, 5, &across);
  EXPECT_NEAR(line.distance_to_point(first), 5, rounding);
  EXPECT_EQ(distance(first, second), 0);
  EXPECT_LT(distance(third, {1, 7, 3}), rounding);
}

TEST_F(place_point, a_direction_at_two_angles_is_on_the_chosen_side) {
  for (int i = 0; i < 50; ++i) {
    const HXL3_dir_3d solution = random.direction();
    const HXL3_dir_3d nearly = unit(solution + 1e-3 * random.direction());
    for (const HXL3_dir_3d& b : {random.direction(), nearly}) {
      const HXL3_dir_3d a = random.direction();
      const double angle_a = std::acos(dot(solution, a)), angle_b = std::acos(dot(solution, b));
      HXL3_dir_3d direction = a;
      const HXL3_freedom_status choice = HXL3_direction_side(solution, a, b);
      ASSERT_EQ(HXL3_place_direction_at_two_angles(direction, a, b, angle_a, angle_b, choice), 2);
      EXPECT_LT(distance(direction, solution), 1e-9);

      const HXL3_freedom_status other{1 - choice.choice(), 0, 1};
      HXL3_place_direction_at_two_angles(direction, a, b, angle_a, angle_b, other);
      EXPECT_EQ(HXL3_direction_side(direction, a, b).code, other.code);
      EXPECT_NEAR(dot(direction, a), std::cos(angle_a), rounding);
      EXPECT_NEAR(dot(direction, b), std::cos(angle_b), rounding);
    }
  }
}

TEST_F(place_point, a_direction_at_two_angles_may_have_one_solution_or_none) {
  const HXL3_dir_3d x{1, 0, 0}, y{0, 1, 0};
  const struct {
    HXL3_dir_3d other_axis;
    double angle, other_angle;
    int freedoms;
  } cases[] = {
      {y, pi / 4, pi / 4, 2},                  // in the plane of the axes
      {y, pi / 6, pi / 6, HXL3_no_placement},  // the cones don't meet
      {x, 1, 1, 1},
      {-x, 1, pi - 1, 1},  // the same condition twice
      {x, 1, 1.1, HXL3_no_placement},
  };
  for (const auto& c : cases) {
    HXL3_dir_3d direction{0, 0, 1};
    EXPECT_EQ(HXL3_place_direction_at_two_angles(direction, x, c.other_axis, c.angle, c.other_angle, {}),
              c.freedoms);
    if (c.freedoms == HXL3_no_placement) continue;
    EXPECT_NEAR(dot(direction, x), std::cos(c.angle), 1e-7);
  }
}

}  // namespace
