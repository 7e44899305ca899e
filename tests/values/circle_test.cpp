/*
 * Checks the circle value against facts that can be worked out independently: difference
 * quotients, sign changes of a slope, and positions easy to compute by hand. Most circles are flat
 * or have whole-number centres, while the distance to a line is tried on random ones. The fixture
 * only keeps a dimension system current, which supplies the settings, and offers short ways to
 * write axes and circles.
 */
#include <gtest/gtest.h>

#include <numbers>
#include <span>

#include "support/current_system.h"
#include "support/random_values.h"
#include "values/geo_3d.h"
#include "values/help_point.h"

namespace {

using std::numbers::pi;

class circle : public testing::Test, protected current_system {
 protected:
  static HXL3_ray_3d line(const HXL3_vec_3d& point, const HXL3_vec_3d& direction) {
    return {point, unit(direction)};
  }
  static HXL3_cir_3d flat(const HXL3_vec_3d& centre, double radius) {
    return {line(centre, {0, 0, 1}), radius};
  }
};

TEST_F(circle, finds_the_angle_at_which_it_evaluates_to_a_point) {
  const HXL3_cir_3d tilted(line({1, 2, 3}, {1, -2, 0.5}), 4);
  // The angles stay below a full turn, 6.28 just so, because angle_of() is compared with t itself.
  for (const double t : {0.0, 0.3, pi / 2, 3.0, 4.5, 6.28}) {
    const HXL3_curve_evaluation here = tilted.evaluate(t);
    const HXL3_curve_evaluation next = tilted.evaluate(t + 1e-6);
    EXPECT_TRUE(tilted.contains_point(here.point));
    EXPECT_NEAR(tilted.angle_of(here.point), t, 1e-12);
    // A forward difference is off by about half the step times the next derivative. With radius 4
    // and step 1e-6 that is 2e-6, which the limit of 1e-5 leaves room for.
    EXPECT_LT(distance((next.point - here.point) / 1e-6, here.first), 1e-5);
    EXPECT_LT(distance((next.first - here.first) / 1e-6, here.second), 1e-5);
  }
}

TEST_F(circle, keeps_a_given_frame) {
  const HXL3_dir_3d x = unit(HXL3_vec_3d{1, 0, 0}), y = unit(HXL3_vec_3d{0, 1, 0});
  EXPECT_TRUE(coincident(HXL3_cir_3d(line({0, 0, 0}, {0, 0, 1}), 2, y, -x).evaluate(0).point, {0, 2, 0}));
}

TEST_F(circle, closest_point_is_not_unique_on_the_axis) {
  const HXL3_cir_3d unit_circle = flat({0, 0, 0}, 1);
  HXL3_vec_3d closest;
  // Each point of the circle is equally far from a point on its axis, so the answer is false, yet
  // closest still gets a point of the circle.
  EXPECT_FALSE(unit_circle.closest_point(closest, {0, 0, 7}));
  EXPECT_TRUE(unit_circle.contains_point(closest));
  EXPECT_TRUE(unit_circle.closest_point(closest, {0, 5, 7}));
  EXPECT_TRUE(coincident(closest, {0, 1, 0}));
}

TEST_F(circle, finds_all_points_of_stationary_distance_to_a_line) {
  random_values random;
  for (int i = 0; i < 200; ++i) {
    const HXL3_cir_3d ring(random.point(), random.direction(), random.number(1, 20));
    const HXL3_ray_3d other(random.point(), random.direction());
    // Half the derivative of the squared distance to the line; it is zero where the distance is
    // stationary.
    const auto slope = [&](double t) {
      const HXL3_curve_evaluation here = ring.evaluate(t);
      return dot(here.point - other.project(here.point), here.first);
    };
    // Steps of a tenth of a degree once round the circle. Each change of sign brackets one
    // stationary point, which gives a count that doesn't depend on the method under test.
    int sign_changes = 0;
    for (int step = 0; step < 3600; ++step)
      sign_changes += (slope(step * pi / 1800) < 0) != (slope((step + 1) * pi / 1800) < 0);

    std::array<HXL3_vec_3d, 4> points;
    const int count = ring.stationary_to_line(points, other);
    EXPECT_EQ(count, sign_changes);
    for (const HXL3_vec_3d& point : std::span(points).first(count))
      EXPECT_NEAR(slope(ring.angle_of(point)), 0, 1e-9);
  }
}

TEST_F(circle, has_a_tangent_only_at_its_points) {
  const HXL3_cir_3d two = flat({1, 0, 0}, 2);
  HXL3_help_point where{HXL3_geo_3d(two.axis)};
  HXL3_dir_3d tangent;
  where.set_point({1, 2.1, 0});
  // The centre is (1, 0, 0) and the radius 2, so this point misses the circle by 0.1 and the next
  // one lies on it.
  EXPECT_FALSE(two.tangent_at(tangent, where));
  where.set_point({1, 2, 0});
  EXPECT_TRUE(two.tangent_at(tangent, where));
  EXPECT_TRUE(equal(tangent, HXL3_dir_3d::x_axis()));
}

TEST_F(circle, lies_on_spheres_cylinders_and_planes) {
  const HXL3_cir_3d four(line({1, 1, 3}, {0, 0, 1}), 4);
  // The circle is 3 above the centre of the sphere, and 3, 4 and 5 make a right triangle. From a
  // centre 2 below it the distance would be the root of 20.
  EXPECT_TRUE(four.lies_on_sphere({{1, 1, 0}, 5}));
  EXPECT_FALSE(four.lies_on_sphere({{1, 1, 1}, 5}));
  EXPECT_TRUE(four.lies_on_cylinder({line({1, 1, -9}, {0, 0, -1}), 4}));
  EXPECT_FALSE(four.lies_on_cylinder({line({1, 2, -9}, {0, 0, -1}), 4}));
  EXPECT_TRUE(four.lies_in_plane({{5, 5, 3}, unit(HXL3_vec_3d{0, 0, -1})}));
}

}  // namespace
