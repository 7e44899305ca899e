/*
 * Checks closest pairs, intersections, signed distances, mirror images and reflections of points,
 * lines, planes and a few circles. Small helpers scale directions to unit length, and tables of
 * cases pass the values to the calls under test. Two pairing calls are covered: pair_solve_2 works
 * from the values alone, while pair_solve also takes help points as hints and reports whether a
 * pair exists. Relations that must be symmetric are checked in both orders.
 */
#include <gtest/gtest.h>

#include "model/geometry.h"
#include "support/current_system.h"
#include "support/random_values.h"
#include "values/geo_3d.h"
#include "values/help_point.h"

namespace {

using kind = HXL3_g_node_type;

// Scaling here lets the tables use plain directions such as {1, 2, 3}, where the ray itself is
// built from a unit direction.
HXL3_ray_3d line(const HXL3_vec_3d& point, const HXL3_vec_3d& direction) { return {point, unit(direction)}; }
HXL3_pla_3d plane(const HXL3_vec_3d& point, const HXL3_vec_3d& normal) { return {point, unit(normal)}; }
HXL3_cir_3d circle(const HXL3_vec_3d& centre, const HXL3_vec_3d& axis, double radius) {
  return {line(centre, axis), radius};
}
// One axis and radius describe whichever type is asked for, so a case states no more than matters
// to it: a point leaves out both the direction and the radius, and a sphere passes an empty
// direction just to reach the radius.
HXL3_geometry geometry(kind type, const HXL3_vec_3d& point, const HXL3_vec_3d& direction = {0, 0, 1},
                       double radius = 1) {
  return {type, HXL3_geometry_data(line(point, direction), radius)};
}

class line_and_plane : public testing::Test, protected current_system {};

TEST_F(line_and_plane, have_the_same_closest_points_in_either_order) {
  const struct {
    const char* description;
    HXL3_geo_3d first, second;
    // The distance between the paired points, which is not the smallest distance where a circle
    // crosses a plane. The circle around {9, 0, 1} with radius 5 spans z from -4 to 6, and its
    // pair is the lower extreme with a gap of 4, not a crossing point with a gap of 0.
    double gap;
    // The value pair_solve_2 returns. It is false for parallel lines and planes, where a pair can
    // slide, and also for a line or plane that crosses a plane. Nearly parallel lines count as
    // parallel: with a slope of 2e-8 the closest approach lies 3 / 2e-8 = 1.5e8 away with a gap of
    // 4, but the expected gap is the local 5.
    bool is_unique;
  } cases[] = {
      {"point, point", HXL3_vec_3d{1, 2, 3}, HXL3_vec_3d{4, 6, 3}, 5, true},
      {"point, line", HXL3_vec_3d{7, 3, 4}, line({0, 0, 0}, {1, 0, 0}), 5, true},
      {"point, plane", HXL3_vec_3d{7, 3, -4}, plane({0, 0, 0}, {0, 0, 1}), 4, true},
      {"skew lines", line({9, 0, 0}, {1, 0, 0}), line({0, 7, 2}, {1, 1, 0}), 2, true},
      {"skew lines, one with a distant point", line({1 << 20, 0, 0}, {1, 0, 0}), line({0, 7, 2}, {0, 1, 0}),
       2, true},
      {"intersecting lines", line({9, 0, 0}, {1, 0, 0}), line({0, 7, 0}, {1, 1, 0}), 0, true},
      {"parallel lines", line({9, 0, 0}, {1, 0, 0}), line({0, 3, 4}, {-1, 0, 0}), 5, false},
      {"lines that intersect far outside of the model", line({9, 0, 0}, {1, 0, 0}),
       line({9, 3, 4}, {-1, 2e-8, 0}), 5, false},
      {"line, intersecting plane", line({9, 0, 4}, {1, 2, 3}), plane({0, 0, 0}, {0, 0, 1}), 0, false},
      {"line, parallel plane", line({9, 0, 4}, {1, 2, 0}), plane({0, 0, 0}, {0, 0, 1}), 4, false},
      {"intersecting planes", plane({9, 0, 4}, {1, 2, 0}), plane({0, 0, 0}, {0, 0, 1}), 0, false},
      {"parallel planes", plane({9, 0, 4}, {0, 0, -1}), plane({0, 0, 0}, {0, 0, 1}), 4, false},
      {"circle, parallel plane", circle({9, 0, 4}, {0, 0, -1}, 2), plane({0, 0, 0}, {0, 0, 1}), 4, true},
      {"circle in front of a plane", circle({9, 0, 4}, {3, 0, 4}, 5), plane({0, 0, 0}, {0, 0, 1}), 1, true},
      {"circle behind a plane", circle({9, 0, -4}, {3, 0, 4}, 5), plane({0, 0, 0}, {0, 0, 1}), 1, true},
      {"circle, intersecting plane", circle({9, 0, 1}, {1, 0, 0}, 5), plane({0, 0, 0}, {0, 0, 1}), 4, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.description);
    // Where many pairs are equally good, the points themselves are not prescribed. So the check is
    // that they have the right gap and that projecting them onto their own values does not move
    // them.
    const auto expect_pair = [&](const HXL3_geo_3d& asked, const HXL3_geo_3d& other) {
      HXL3_vec_3d on_asked, on_other;
      EXPECT_EQ(asked.pair_solve_2(on_asked, on_other, other), c.is_unique);
      EXPECT_NEAR(distance(on_asked, on_other), c.gap, 1e-12);
      EXPECT_LT(distance(asked.project(on_asked), on_asked), 1e-12);
      EXPECT_LT(distance(other.project(on_other), on_other), 1e-12);
    };
    expect_pair(c.first, c.second);
    expect_pair(c.second, c.first);
  }
}

// A crossing line and plane, or two crossing planes, have no common normal at which the distance
// is stationary, so pair_solve must report no pair for them instead of returning an intersection.
TEST_F(line_and_plane, pair_near_the_hints_only_where_their_distance_is_stationary) {
  const HXL3_geo_3d point = HXL3_vec_3d{3, 4, 5}, x_line = line({0, 0, 0}, {1, 0, 0}),
                    raised_line = line({0, 0, 2}, {-1, 0, 0}), floor = plane({0, 0, 0}, {0, 0, 1}),
                    ceiling = plane({8, 8, 2}, {0, 0, -1}), wall = plane({0, 0, 0}, {1, 0, 0});
  const struct {
    const char* description;
    HXL3_geo_3d first, second;
    bool has_pair;
    HXL3_vec_3d on_first, on_second;
  } cases[] = {
      {"point, line", point, x_line, true, {3, 4, 5}, {3, 0, 0}},
      {"point, plane", point, floor, true, {3, 4, 5}, {3, 4, 0}},
      {"parallel lines", x_line, raised_line, true, {7, 0, 0}, {7, 0, 2}},
      {"line, parallel plane", raised_line, floor, true, {0, 0, 2}, {0, 0, 0}},
      {"line, intersecting plane", raised_line, wall, false, {}, {}},
      {"parallel planes", floor, ceiling, true, {8, 8, 0}, {8, 8, 2}},
      {"intersecting planes", floor, wall, false, {}, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.description);
    HXL3_help_point on_first(c.first), on_second(c.second);
    // The hint on the second value stays as constructed. Parallel lines are expected at x = 7,
    // which comes from this hint, while the parallel planes are expected at (8, 8), the ceiling's
    // own point.
    on_first.set_point({7, 0, 0});
    // The same help points are passed as hints and as results, so pair_solve has to cope with its
    // outputs overlapping its inputs.
    EXPECT_EQ(c.first.pair_solve(on_first, c.second, on_second, on_first, on_second), c.has_pair);
    if (!c.has_pair) continue;
    EXPECT_TRUE(coincident(on_first.point(), c.on_first));
    EXPECT_TRUE(coincident(on_second.point(), c.on_second));
  }
}

TEST_F(line_and_plane, intersect) {
  const HXL3_pla_3d floor = plane({5, 5, 0}, {0, 0, 1});
  HXL3_vec_3d meeting;
  // The line drops 3 in z when it goes back by 3 steps of (1, 1, 1), which leads from (1, 2, 3) to
  // (-2, -1, 0).
  ASSERT_TRUE(floor.intersect_line(meeting, line({1, 2, 3}, {1, 1, 1})));
  EXPECT_TRUE(coincident(meeting, {-2, -1, 0}));
  EXPECT_FALSE(floor.intersect_line(meeting, line({1, 2, 3}, {1, 1, 0})));

  HXL3_ray_3d crease;
  ASSERT_TRUE(floor.intersect_plane(crease, plane({1, 2, 3}, {1, 2, 2})));
  EXPECT_TRUE(crease.lies_in_plane(floor) && crease.lies_in_plane(plane({1, 2, 3}, {1, 2, 2})));
  // Halfway between the two planes' own points, (5, 5, 0) and (1, 2, 3). The crease is the line x
  // + 2y = 11 in the floor, and its point must be the one closest to this middle, (3.2, 3.9, 0),
  // which keeps it near the model however the planes are tilted.
  const HXL3_vec_3d middle = {3, 3.5, 1.5};
  EXPECT_TRUE(coincident(crease.project(middle), crease.point));
  EXPECT_FALSE(floor.intersect_plane(crease, plane({1, 2, 3}, {0, 0, -1})));
}

TEST_F(line_and_plane, have_signed_distances_along_the_common_normal) {
  const HXL3_ray_3d x_line = line({5, 0, 0}, {1, 0, 0});
  // One line is parallel to the x line and one is skew to it, so the common normal is found both
  // with and without a usable cross product of the directions. The sign is left open here; its
  // magnitude must agree with the unsigned distance.
  for (const HXL3_ray_3d& other : {line({0, 0, 3}, {1, 0, 0}), line({0, 0, 3}, {0, 1, 0})}) {
    EXPECT_NEAR(other.distance_to_line(x_line), 3, 1e-12);
    EXPECT_NEAR(std::abs(other.signed_distance_to_line(x_line)), 3, 1e-12);
  }
}

TEST_F(line_and_plane, represent_the_centre_of_other_geometry) {
  const struct {
    // The type reported with the second argument set to true. A circle and a cylinder become their
    // axis and a sphere its centre point, while an ellipse, a torus and a cone turn into
    // parametric types.
    kind declared, centre;
  } cases[] = {
      {kind::point, kind::point},
      {kind::line, kind::line},
      {kind::circle, kind::line},
      {kind::ellipse, kind::parametric_curve},
      {kind::plane, kind::plane},
      {kind::cylinder, kind::line},
      {kind::sphere, kind::point},
      {kind::torus, kind::parametric_surface},
      {kind::cone, kind::parametric_surface},
  };
  for (const auto& c : cases) {
    const HXL3_geometry source = geometry(c.declared, {1, 2, 3});
    EXPECT_EQ(HXL3_new_geo_3d(source).g_type(), c.declared);
    EXPECT_EQ(HXL3_new_geo_3d(source, true).g_type(), c.centre);
  }
}

TEST_F(line_and_plane, recognise_mirror_images) {
  const HXL3_pla_3d mirror = plane({0, 0, 0}, {0, 0, 1});
  const struct {
    const char* description;
    HXL3_geometry first, second;
    // Lines match whatever the sense of their direction: the image of (1, 0, 1) is (1, 0, -1), and
    // (-1, 0, 1) is accepted. Points are compared by their sideways offset, not by angle. An
    // offset of 1e-10 over a separation of 6e-8 passes, although its angle is far larger than that
    // of 1e-4 over 600, which fails.
    bool are_images;
  } cases[] = {
      {"points", geometry(kind::point, {1, 2, 3}), geometry(kind::point, {1, 2, -3}), true},
      {"point, same point", geometry(kind::point, {1, 2, 3}), geometry(kind::point, {1, 2, 3}), false},
      {"point of the mirror, same point", geometry(kind::point, {1, 2, 0}), geometry(kind::point, {1, 2, 0}),
       true},
      {"point in the mirror within the resolution, itself", geometry(kind::point, {1, 2, 9e-9}),
       geometry(kind::point, {1, 2, 9e-9}), true},
      {"point in the mirror within the resolution, its image", geometry(kind::point, {1, 2, 9e-9}),
       geometry(kind::point, {1, 2, -9e-9}), true},
      {"distant points, not quite perpendicular to the mirror", geometry(kind::point, {1, 2, 300}),
       geometry(kind::point, {1.0001, 2, -300}), false},
      {"close points, perpendicular within the resolution", geometry(kind::point, {1, 2, 3e-8}),
       geometry(kind::point, {1 + 1e-10, 2, -3e-8}), true},
      {"points of the mirror", geometry(kind::point, {1, 2, 0}), geometry(kind::point, {1, 3, 0}), false},
      {"lines", geometry(kind::line, {0, 0, 1}, {1, 0, 1}), geometry(kind::line, {-1, 0, 0}, {-1, 0, 1}),
       true},
      {"line perpendicular to the mirror, itself", geometry(kind::line, {0, 0, 1}),
       geometry(kind::line, {0, 0, 7}), true},
      {"line in the mirror within the resolution, itself", geometry(kind::line, {0, 0, 9e-9}, {1, 0, 0}),
       geometry(kind::line, {0, 0, 9e-9}, {1, 0, 0}), true},
      {"line in the mirror within the resolution, its image", geometry(kind::line, {0, 0, 9e-9}, {1, 0, 0}),
       geometry(kind::line, {0, 0, -9e-9}, {1, 0, 0}), true},
      {"lines parallel to the mirror within the resolution", geometry(kind::line, {0, 0, 1}, {1, 0, 9e-12}),
       geometry(kind::line, {0, 0, -1}, {1, 0, 9e-12}), true},
      {"skew lines", geometry(kind::line, {0, 0, 1}, {1, 0, 0}), geometry(kind::line, {0, 0, -1}, {0, 1, 0}),
       false},
      {"planes", geometry(kind::plane, {0, 0, 1}, {1, 0, 1}), geometry(kind::plane, {1, 0, 0}, {1, 0, -1}),
       true},
      {"plane, itself", geometry(kind::plane, {0, 0, 1}, {1, 0, 1}),
       geometry(kind::plane, {0, 0, 1}, {1, 0, 1}), false},
      {"spheres", geometry(kind::sphere, {0, 0, 1}, {}, 2), geometry(kind::sphere, {0, 0, -1}, {}, 2), true},
      {"spheres of two sizes", geometry(kind::sphere, {0, 0, 1}, {}, 2),
       geometry(kind::sphere, {0, 0, -1}, {}, 3), false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.description);
    // Being a mirror image is symmetric, so swapping the two must not change the answer, not even
    // within the resolution.
    EXPECT_EQ(HXL3_new_geo_3d(c.first).is_mirror_image(c.second, mirror), c.are_images);
    EXPECT_EQ(HXL3_new_geo_3d(c.second).is_mirror_image(c.first, mirror), c.are_images);
  }
}

TEST_F(line_and_plane, are_restored_by_a_second_reflection) {
  random_values random;
  const HXL3_pla_3d mirror(random.point(), random.direction());
  const HXL3_ray_3d some_line(random.point(), random.direction());
  const HXL3_pla_3d some_plane(random.point(), random.direction());
  EXPECT_TRUE(some_line.reflect(mirror).reflect(mirror).coincides(some_line));
  EXPECT_TRUE(some_plane.reflect(mirror).reflect(mirror).coincides(some_plane));
  // A reflection in a shifted, parallel plane would also undo itself when repeated, so the
  // distance to the mirror is compared as well.
  EXPECT_NEAR(mirror.distance_to_point(some_line.reflect(mirror).point),
              mirror.distance_to_point(some_line.point), 1e-12);
}

}  // namespace
