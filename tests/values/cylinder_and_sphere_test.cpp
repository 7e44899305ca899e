/*
 * Checks how cylinders and spheres meet lines, planes and each other. A call returns the kind of
 * meeting and writes the shared point, ruling or circle to its reference arguments. Where the call
 * yields one of two solutions, the incoming point serves as a hint, unless a choice record
 * decides. Most tests use an upright cylinder of radius 2 around the z axis, so the expected
 * results can be worked out in the xy plane.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "support/current_system.h"
#include "values/cir_3d.h"
#include "values/cyl_3d.h"
#include "values/freedom_status.h"
#include "values/pla_3d.h"
#include "values/sph_3d.h"

namespace {

// Normalizes the direction, so the cases can give it with any length but zero.
HXL3_ray_3d line(const HXL3_vec_3d& point, const HXL3_vec_3d& direction) { return {point, unit(direction)}; }
HXL3_ray_3d upright(double x, double y) { return line({x, y, 0}, {0, 0, 1}); }

class cylinder : public testing::Test, protected current_system {};
class sphere : public testing::Test, protected current_system {};

TEST_F(cylinder, meets_lines) {
  // A line that crosses twice still counts as one, because the call returns a single point and the
  // hint picks it. The line x = 1 crosses at y = sqrt(3) and -sqrt(3).
  const struct {
    const char* description;
    HXL3_ray_3d line;
    HXL3_meeting meeting;
  } cases[] = {
      {"crossing", line({1, 0, 5}, {0, 1, 0}), HXL3_meeting::one},
      {"crossing aslant", line({1, 0, 5}, {0, 1, 3}), HXL3_meeting::one},
      {"touching", line({2, 0, 5}, {0, 1, 1}), HXL3_meeting::one},
      {"missing", line({3, 0, 5}, {0, 1, 0}), HXL3_meeting::none},
      {"a ruling", upright(2, 0), HXL3_meeting::many},
      {"parallel to the rulings", upright(1, 0), HXL3_meeting::none},
  };
  const HXL3_cyl_3d two(upright(0, 0), 2);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.description);
    for (const double side : {-1.0, 1.0}) {
      // The hint lies one unit along the line, before or after its base point.
      HXL3_vec_3d point = c.line.point + side * c.line.direction;
      EXPECT_EQ(two.intersect_line(point, c.line), c.meeting);
      // Holds even for a line that misses: the point still ends up on the cylinder.
      EXPECT_TRUE(two.contains_point(point));
      if (c.meeting == HXL3_meeting::none) continue;
      EXPECT_TRUE(c.line.contains_point(point));
      // The result must lie on the hint's side of the base point. The slack is for a touching
      // line, whose contact is the base point itself, where the product is zero up to rounding.
      EXPECT_GE(side * dot(point - c.line.point, c.line.direction), -1e-9);
    }
  }
}

TEST_F(cylinder, follows_the_choice_record_rather_than_the_hint) {
  const HXL3_cyl_3d two(upright(0, 0), 2);
  HXL3_freedom_status choice;
  for (const int side : {0, 1}) {
    choice.set(side);
    // The hint is on the positive side in both rounds, so only the record can lead to -sqrt(3).
    HXL3_vec_3d point{0, 1, 0};
    two.intersect_line(point, line({1, 0, 5}, {0, 1, 0}), &choice);
    EXPECT_TRUE(coincident(point, {1, side ? std::sqrt(3) : -std::sqrt(3), 5}));
    HXL3_cir_3d circle;
    // A cylinder of radius 3 cuts the sphere of radius 5 at sqrt(25 - 9) = 4 above and below its
    // centre, so at z = 5 and z = -3.
    EXPECT_EQ(HXL3_cyl_3d(upright(0, 0), 3).sphere_section(circle, {{0, 0, 1}, 5}, &choice),
              HXL3_meeting::many);
    EXPECT_TRUE(coincident(circle.axis.point, {0, 0, side ? 5.0 : -3.0}));
    EXPECT_TRUE(circle.lies_on_sphere({{0, 0, 1}, 5}));
  }
}

TEST_F(cylinder, touches_a_sphere_of_its_radius_at_the_equator) {
  // Taken exactly, this tiny excess of radius would give two circles sqrt(2e-8) = 1.4e-4 off the
  // equator. It has to count as contact, with the circle at the sphere's centre.
  const HXL3_sph_3d sphere({0, 0, 1}, 2 + 5e-9);
  HXL3_cir_3d circle;
  EXPECT_EQ(HXL3_cyl_3d(upright(0, 0), 2).sphere_section(circle, sphere), HXL3_meeting::many);
  EXPECT_TRUE(coincident(circle.axis.point, sphere.centre));
}

TEST_F(cylinder, shares_rulings_with_planes_parallel_to_its_axis) {
  // The plane x = 1 shares the rulings at y = sqrt(3) and -sqrt(3). The last plane is tilted
  // against the axis, so it cuts the cylinder but holds no ruling.
  const struct {
    HXL3_vec_3d point, normal;
    HXL3_meeting meeting;
  } cases[] = {
      {{1, 7, 0}, {1, 0, 0}, HXL3_meeting::two},    {{2, 7, 0}, {-1, 0, 0}, HXL3_meeting::one},
      {{3, 7, 0}, {1, 0, 0}, HXL3_meeting::none},   {{0, 0, 0}, {1, 1, 0}, HXL3_meeting::two},
      {{1, 0, 0}, {1, 0, 0.1}, HXL3_meeting::none},
  };
  const HXL3_cyl_3d two(upright(0, 0), 2);
  for (const auto& c : cases) {
    const HXL3_pla_3d plane(c.point, unit(c.normal));
    HXL3_ray_3d first, second;
    EXPECT_EQ(two.intersect_plane(first, second, plane), c.meeting);
    if (c.meeting == HXL3_meeting::none) continue;
    EXPECT_TRUE(first.lies_on_cylinder(two) && second.lies_on_cylinder(two));
    EXPECT_TRUE(first.lies_in_plane(plane) && second.lies_in_plane(plane));
    // On contact both rays are filled in and must be the same ruling.
    EXPECT_EQ(first.coincides(second), c.meeting == HXL3_meeting::one);
  }
}

TEST_F(cylinder, shares_rulings_with_parallel_cylinders) {
  // Two rulings are shared if the distance lies strictly between the difference and the sum of the
  // radii. For radius 4 that is between 2 and 6, so 3 gives two and 1 gives none.
  const struct {
    const char* description;
    double distance, radius;
    HXL3_meeting meeting;
  } cases[] = {
      {"equal", 3, 2, HXL3_meeting::two},
      {"unequal", 3, 4, HXL3_meeting::two},
      {"touching from outside", 5, 3, HXL3_meeting::one},
      {"touching from inside", 1, 3, HXL3_meeting::one},
      {"touching inside it", 1, 1, HXL3_meeting::one},
      {"around it", 1, 4, HXL3_meeting::none},
      {"inside it", 0.5, 1, HXL3_meeting::none},
      {"coaxial", 0, 1, HXL3_meeting::none},
      {"apart", 6, 3, HXL3_meeting::none},
  };
  const HXL3_cyl_3d two(upright(0, 0), 2);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.description);
    // The other axis points down and starts at z = 9, so the result can't depend on equal
    // directions or base points.
    const HXL3_cyl_3d other(line({0, c.distance, 9}, {0, 0, -1}), c.radius);
    HXL3_ray_3d first, second;
    EXPECT_EQ(two.intersect_cylinder(first, second, other), c.meeting);
    if (c.meeting == HXL3_meeting::none) continue;
    // The axes are apart along y, so the two rulings differ in the sign of x, and the greater x
    // comes first. For contact both are zero.
    EXPECT_GE(first.point.x, second.point.x);
    for (const HXL3_ray_3d& shared : {first, second})
      EXPECT_TRUE(shared.lies_on_cylinder(two) && shared.lies_on_cylinder(other));
  }
}

TEST_F(cylinder, meets_spheres) {
  // The sphere at x = 5 with radius 4 reaches in to x = 1 and so cuts the wall at 2. The one at
  // 0.5 with radius 1 ends at 1.5 and stays inside.
  const struct {
    const char* description;
    HXL3_sph_3d sphere;
    HXL3_meeting meeting;
  } cases[] = {
      {"pierced through", {{0.5, 0, 0}, 4}, HXL3_meeting::many},
      {"bitten into", {{2, 0, 0}, 1}, HXL3_meeting::many},
      {"bitten into by a thicker one", {{5, 0, 0}, 4}, HXL3_meeting::many},
      {"touching along a circle", {{0, 0, 3}, 2}, HXL3_meeting::many},
      {"touching from outside", {{3, 0, 0}, 1}, HXL3_meeting::one},
      {"touching from inside", {{1, 0, 0}, 1}, HXL3_meeting::one},
      {"inside", {{0.5, 0, 0}, 1}, HXL3_meeting::none},
      {"apart", {{4, 0, 0}, 1}, HXL3_meeting::none},
  };
  const HXL3_cyl_3d two(upright(0, 0), 2);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.description);
    // The hints include the origin, which is on the axis and gives no direction towards the wall.
    for (const HXL3_vec_3d& hint : {HXL3_vec_3d{2, 0.1, 1}, {-2, -1, 0}, {0, 0, 0}, {0, 3, -4}}) {
      HXL3_vec_3d point = hint;
      EXPECT_EQ(two.intersect_sphere(point, c.sphere), c.meeting);
      const bool is_shared = two.contains_point(point) && c.sphere.contains_point(point);
      EXPECT_TRUE(is_shared || c.meeting == HXL3_meeting::none);
    }
  }
}

TEST_F(sphere, takes_the_crossing_with_a_line_on_the_side_of_the_hint) {
  const HXL3_sph_3d five({1, 0, 0}, 5);
  for (const double side : {-1.0, 1.0}) {
    HXL3_vec_3d point{1, side, 0};
    EXPECT_EQ(five.intersect_line(point, line({1, 0, 3}, {0, 1, 0})), HXL3_meeting::one);
    // At height 3 the crossings are sqrt(25 - 9) = 4 to either side.
    EXPECT_TRUE(coincident(point, {1, 4 * side, 3}));
  }
  HXL3_vec_3d point;
  EXPECT_EQ(five.intersect_line(point, line({1, 0, 6}, {0, 1, 0})), HXL3_meeting::none);
  // The line passes 1 above the sphere, and the point becomes the one on the sphere nearest to it.
  EXPECT_TRUE(coincident(point, {1, 0, 5}));
}

TEST_F(sphere, shares_circles_with_planes) {
  const HXL3_sph_3d five({0, 0, 0}, 5);
  const HXL3_dir_3d up = unit(HXL3_vec_3d{0, 0, 1});
  HXL3_cir_3d circle;
  // The plane's point is far outside the sphere; only its height counts. Height 3 leaves a radius
  // of sqrt(25 - 9) = 4, height 5 a circle shrunk to a point.
  EXPECT_EQ(five.plane_section(circle, {{8, 8, 3}, up}), HXL3_meeting::many);
  EXPECT_NEAR(circle.radius, 4, 1e-12);
  EXPECT_TRUE(circle.lies_on_sphere(five));
  EXPECT_EQ(five.plane_section(circle, {{8, 8, 5}, up}), HXL3_meeting::one);
  EXPECT_EQ(circle.radius, 0);
  EXPECT_EQ(five.plane_section(circle, {{8, 8, 6}, up}), HXL3_meeting::none);
}

}  // namespace
