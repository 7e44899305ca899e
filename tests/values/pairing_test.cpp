/*
 * Checks how points are paired between circles, cylinders, spheres, lines, planes and points. For
 * values that keep apart, the pair must be the closest one, which is compared with a dense
 * sampling of the first value. For values that overlap or are placed symmetrically, the pair lies
 * on a common normal and several answers can be valid. The remaining tests therefore check how the
 * choice is made: by the hints given to pair_solve, or in pair_solve_2 by a rule that does not
 * depend on where the model lies.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <vector>

#include "support/current_system.h"
#include "support/random_values.h"
#include "values/geo_3d.h"
#include "values/help_point.h"

namespace {

using std::numbers::pi;

HXL3_ray_3d line(const HXL3_vec_3d& point, const HXL3_vec_3d& direction) { return {point, unit(direction)}; }
HXL3_pla_3d plane(const HXL3_vec_3d& point, const HXL3_vec_3d& normal) { return {point, unit(normal)}; }

HXL3_cir_3d circle(const HXL3_vec_3d& centre, const HXL3_vec_3d& axis, double radius) {
  return {line(centre, axis), radius};
}
HXL3_cyl_3d cylinder(const HXL3_vec_3d& centre, const HXL3_vec_3d& axis, double radius) {
  return {line(centre, axis), radius};
}
HXL3_sph_3d sphere(const HXL3_vec_3d& centre, double radius) { return {centre, radius}; }

// Relies on project returning the closest point of the value, so the result is 0 for a point on
// it.
double distance_to(const HXL3_geo_3d& value, const HXL3_vec_3d& point) {
  return distance(value.project(point), point);
}

// Points of a circle, a sphere or a part of a cylinder.
std::vector<HXL3_vec_3d> samples_of(const HXL3_geo_3d& value) {
  // Steps of one degree around, and 81 levels that run from -1 to 1 in steps of 0.025, so that
  // both ends and the middle are included. Other types of values give no samples.
  constexpr int rounds = 360, levels = 81;
  std::vector<HXL3_vec_3d> samples;
  for (int round = 0; round < rounds; ++round) {
    const double angle = round * 2 * pi / rounds;
    // A circle needs one point per angle, so it is sampled outside the loop over the levels.
    if (value.solve_type() == HXL3_g_node_type::circle) samples.push_back(value.evaluate(angle).point);
    for (int level = 0; level < levels; ++level) {
      const double height = 2.0 * level / (levels - 1) - 1;
      if (const HXL3_cyl_3d* surface = value.cyl()) {
        // A cylinder has no ends, so a stretch of 20 to either side of its axis point stands for
        // it. The cases keep their closest points within that stretch.
        const HXL3_vec_3d centre = surface->axis.point + 20 * height * surface->axis.direction;
        samples.push_back(
            HXL3_cir_3d(centre, surface->axis.direction, surface->radius).evaluate(angle).point);
      } else if (const HXL3_sph_3d* ball = value.sph()) {
        // The radius of the unit sphere's horizontal section at this height: 1 at height 0, 0.6 at
        // height 0.8, and 0 at the poles, where the samples of all angles coincide.
        const double ring = std::sqrt(1 - height * height);
        samples.push_back(ball->centre +
                          ball->radius * HXL3_vec_3d{ring * std::cos(angle), ring * std::sin(angle), height});
      }
    }
  }
  return samples;
}

class pairing : public testing::Test, protected current_system {};

TEST_F(pairing, finds_the_closest_points_of_disjoint_values) {
  const struct {
    const char* description;
    HXL3_geo_3d first, second;
  } cases[] = {
      {"circle, point", circle({1, 0, 0}, {1, 2, 3}, 2), HXL3_vec_3d{4, 5, 6}},
      {"circle, coplanar line", circle({0, 0, 0}, {0, 0, 1}, 2), line({3, 5, 0}, {1, 0, 0})},
      {"circle, skew line", circle({0, 0, 0}, {0, 0, 1}, 2), line({1, 3, 5}, {1, -0.4, 0.3})},
      {"circle, line through its disc", circle({0, 0, 0}, {0, 0, 1}, 2), line({0.3, 0.2, 0}, {1, 0.5, 1})},
      {"circle, line through its centre", circle({0, 0, 0}, {0, 0, 1}, 2), line({0, 0, 0}, {1, 0.5, 1})},
      {"circle, line above its disc", circle({0, 0, 0}, {0, 0, 1}, 2), line({0, 0, 1}, {1, 0, 0})},
      {"circle, line along its axis", circle({0, 0, 0}, {0, 0, 1}, 2), line({0.5, 0.3, 0}, {0, 0, 1})},
      {"circle, its axis", circle({0, 0, 0}, {0, 0, 1}, 2), line({0, 0, 0}, {0, 0, 1})},
      {"circle, tilted plane", circle({0, 0, 0}, {0, 0, 1}, 2), plane({0, 5, 0}, {0, 1, 1})},
      {"circle, intersecting line", circle({0, 0, 0}, {0, 0, 1}, 2), line({0, 2, 0}, {1, 1, 1})},
      {"circle, coplanar circle", circle({0, 0, 0}, {0, 0, 1}, 2), circle({9, 1, 0}, {0, 0, -1}, 3)},
      {"circle, concentric circle", circle({0, 0, 0}, {0, 0, 1}, 2), circle({0, 0, 0}, {0, 0, 1}, 3)},
      {"circle, coaxial circle", circle({0, 0, 0}, {0, 0, 1}, 2), circle({0, 0, 5}, {0, 0, 1}, 3)},
      {"circle, parallel circle", circle({0, 0, 0}, {0, 0, 1}, 2), circle({1, 0, 5}, {0, 0, 1}, 3)},
      {"circle, tilted circle", circle({0, 0, 0}, {0, 0, 1}, 5), circle({4, 1, 1}, {1, 1, 0.2}, 3)},
      {"circle, linked circle", circle({0, 0, 0}, {0, 0, 1}, 5), circle({4, 0, 0}, {0, 1, 0}, 2)},
      {"circle, much larger circle", circle({95, 3, 2}, {1, 1, 1}, 1), circle({0, 0, 0}, {0, 0.1, 1}, 100)},
      {"cylinder, point", cylinder({0, 0, 0}, {1, 2, 3}, 1), HXL3_vec_3d{4, 5, 0}},
      {"cylinder, skew line", cylinder({0, 0, 0}, {0, 0, 1}, 1), line({3, 0, 0}, {0, 1, 1})},
      {"cylinder, parallel line", cylinder({0, 0, 0}, {0, 0, 1}, 1), line({3, 0, 0}, {0, 0, 1})},
      {"cylinder, parallel plane", cylinder({0, 0, 0}, {0, 0, 1}, 1), plane({3, 0, 0}, {1, 1, 0})},
      {"cylinder, intersecting plane", cylinder({0, 0, 0}, {0, 0, 1}, 1), plane({3, 0, 0}, {1, 1, 1})},
      {"cylinder, skew cylinder", cylinder({0, 0, 0}, {0, 0, 1}, 1), cylinder({5, 0, 0}, {0, 1, 1}, 2)},
      {"cylinder, parallel cylinder", cylinder({0, 0, 0}, {0, 0, 1}, 1), cylinder({5, 0, 0}, {0, 0, 1}, 2)},
      {"cylinder, cylinder inside it", cylinder({0, 0, 0}, {0, 0, 1}, 4), cylinder({1, 0, 0}, {0, 0, 1}, 2)},
      {"cylinder, coaxial cylinder", cylinder({0, 0, 0}, {0, 0, 1}, 4), cylinder({0, 0, 0}, {0, 0, 1}, 2)},
      {"cylinder, sphere", cylinder({0, 0, 0}, {0, 0, 1}, 1), sphere({5, 0, 7}, 2)},
      {"cylinder, sphere inside it", cylinder({0, 0, 0}, {0, 0, 1}, 4), sphere({1, 0, 7}, 2)},
      {"cylinder, circle beside it", cylinder({0, 0, 0}, {0, 0, 1}, 1), circle({6, 0, 7}, {1, 2, 1}, 2)},
      {"cylinder, circle inside it", cylinder({0, 0, 0}, {0, 0, 1}, 4), circle({0.5, 0, 7}, {1, 2, 1}, 2)},
      {"sphere, point", sphere({0, 0, 0}, 2), HXL3_vec_3d{1, 0, 0}},
      {"sphere, line", sphere({0, 0, 0}, 2), line({3, 0, 0}, {0, 1, 1})},
      {"sphere, plane", sphere({0, 0, 0}, 2), plane({3, 0, 0}, {3, 1, 1})},
      {"sphere, sphere", sphere({0, 0, 0}, 2), sphere({3, 4, 0}, 1)},
      {"sphere, sphere inside it", sphere({0, 0, 0}, 9), sphere({3, 4, 0}, 1)},
      {"sphere, circle beside it", sphere({0, 0, 0}, 2), circle({6, 0, 0}, {1, 2, 1}, 3)},
      {"sphere, circle inside it", sphere({0, 0, 0}, 9), circle({3, 0, 0}, {1, 2, 1}, 3)},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.description);
    HXL3_vec_3d on_first, on_second;
    // The returned uniqueness is left unchecked, because some of these pairs, such as concentric
    // circles, are equally close in many places.
    c.first.pair_solve_2(on_first, on_second, c.second);
    const double gap = distance(on_first, on_second);
    EXPECT_LT(distance_to(c.first, on_first), 1e-12);
    EXPECT_LT(distance_to(c.second, on_second), 1e-12);
    // No sample may be closer to the second value than the gap found, with 1e-9 for rounding. This
    // catches a solver that stops at a merely local minimum, for example on the far side of a
    // circle. The comparison works because the first value of each case is a circle, a cylinder or
    // a sphere.
    for (const HXL3_vec_3d& sample : samples_of(c.first))
      ASSERT_GT(distance_to(c.second, sample), gap - 1e-9) << sample.x << ' ' << sample.y << ' ' << sample.z;

    HXL3_vec_3d other_way_on_first, other_way_on_second;
    // The outputs are swapped along with the values, since the first output belongs to the value
    // that is asked. The gaps are compared and not the points, as equally close pairs may differ
    // between the two orders.
    c.second.pair_solve_2(other_way_on_second, other_way_on_first, c.first);
    EXPECT_NEAR(distance(other_way_on_first, other_way_on_second), gap, 1e-9);
  }
}

// These values mostly intersect, yet the expected gap is measured along the common normal and can
// be positive. The spheres of radius 2 with centres 3 apart pair at (2, 0, 0) and (1, 0, 0), so
// the gap is 1. The circle around the cylinder's axis has a gap of 0, because its point (4, 2, 1)
// lies on the cylinder too.
TEST_F(pairing, pairs_overlapping_values_on_their_common_normal) {
  const struct {
    const char* description;
    HXL3_geo_3d first, second;
    double gap;
    // False for a plane through a sphere's centre, for example, where the two opposite points of
    // the sphere are equally far from the plane.
    bool is_unique;
  } cases[] = {
      {"spheres", sphere({0, 0, 0}, 2), sphere({3, 0, 0}, 2), 1, true},
      {"sphere of radius 0, point", sphere({0, 0, 0}, 0), HXL3_vec_3d{3, 0, 0}, 3, true},
      {"sphere, plane through its centre", sphere({0, 0, 0}, 2), plane({0, 0, 0}, {1, 2, 3}), 2, false},
      {"cylinder, line through its axis", cylinder({0, 0, 0}, {0, 0, 1}, 2), line({0, 0, 0}, {1, 2, 3}), 2,
       false},
      {"cylinder, plane through its axis", cylinder({0, 0, 0}, {0, 0, 1}, 2), plane({0, 0, 5}, {1, 2, 0}), 2,
       false},
      {"skew cylinders", cylinder({0, 0, 0}, {0, 0, 1}, 2), cylinder({3, 0, 0}, {0, 1, 0}, 2), 1, true},
      {"cylinder, circle around its axis", cylinder({2, 1, 1}, {0, 1, 0}, 2), circle({1, 2, 1}, {0, 0, 1}, 3),
       0, true},
      {"circles", circle({0, 0, 0}, {0, 0, 1}, 2), circle({3, 0, 0}, {0, 0, 1}, 2), 1, true},
      {"circle, line through its centre", circle({0, 0, 0}, {0, 0, 1}, 2), line({0, 0, 0}, {1, 2, 0}), 2,
       true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.description);
    HXL3_vec_3d on_first, on_second;
    EXPECT_EQ(c.first.pair_solve_2(on_first, on_second, c.second), c.is_unique);
    EXPECT_NEAR(distance(on_first, on_second), c.gap, 1e-12);
    EXPECT_LT(distance_to(c.first, on_first), 1e-12);
    EXPECT_LT(distance_to(c.second, on_second), 1e-12);
  }
}

// The first value is centred at the origin, so that the normal intersects it in opposite points.
TEST_F(pairing, chooses_points_of_the_common_normal_by_the_hints) {
  const HXL3_cyl_3d tube = cylinder({0, 0, 0}, {0, 0, 1}, 1);
  const HXL3_cir_3d ring = circle({0, 0, 0}, {0, 0, 1}, 1);
  const HXL3_sph_3d ball = sphere({0, 0, 0}, 1);
  const struct {
    const char* description;
    HXL3_geo_3d first, second;
    // Both the expected points and the source of the hints. The side of the second value is part
    // of the choice: the same cylinder around (5, 0, 0) with radius 2 is expected at x = 3 in one
    // case and at x = 7 in the other.
    HXL3_vec_3d on_first, on_second;
  } cases[] = {
      {"cylinder, point", tube, HXL3_vec_3d{3, 0, 0}, {1, 0, 0}, {3, 0, 0}},
      {"cylinder, line that intersects its axis", tube, line({0, 0, 0}, {1, 0, 0}), {0, 1, 0}, {0, 0, 0}},
      {"cylinder, plane", tube, plane({3, 0, 0}, {1, 0, 0}), {1, 0, 0}, {3, 0, 0}},
      {"cylinder, plane through its axis", tube, plane({0, 0, 0}, {1, 0, 0}), {1, 0, 0}, {0, 0, 0}},
      {"cylinder, near side of another", tube, cylinder({5, 0, 0}, {0, 1, 0}, 2), {1, 0, 0}, {3, 0, 0}},
      {"cylinder, far side of another", tube, cylinder({5, 0, 0}, {0, 1, 0}, 2), {1, 0, 0}, {7, 0, 0}},
      {"cylinder, sphere", tube, sphere({5, 0, 0}, 2), {1, 0, 0}, {7, 0, 0}},
      {"sphere, line", ball, line({5, 0, 0}, {0, 0, 1}), {1, 0, 0}, {5, 0, 0}},
      {"sphere, circle", ball, circle({5, 0, 0}, {0, 0, 1}, 2), {1, 0, 0}, {7, 0, 0}},
      {"circle, point", ring, HXL3_vec_3d{0, 5, 5}, {0, 1, 0}, {0, 5, 5}},
      {"circle, line", ring, line({0, 5, 0}, {1, 0, 0}), {0, 1, 0}, {0, 5, 0}},
      {"circle, circle", ring, circle({9, 0, 0}, {0, 0, 1}, 3), {1, 0, 0}, {12, 0, 0}},
      // The common normal is determined by the hint alone.
      {"cylinder, point of its axis", tube, HXL3_vec_3d{0, 0, 0}, {0.6, 0.8, 0}, {0, 0, 0}},
      {"cylinder, sphere on its axis", tube, sphere({0, 0, 0}, 5), {0.6, 0.8, 0}, {3, 4, 0}},
      {"sphere, line through its centre", ball, line({0, 0, 0}, {0, 0, 1}), {0.6, 0.8, 0}, {0, 0, 0}},
      {"sphere, concentric sphere", ball, sphere({0, 0, 0}, 5), {0, 0.6, 0.8}, {0, 3, 4}},
      {"sphere, circle through its centre", ball, circle({2, 0, 0}, {0, 0, 1}, 2), {0.6, 0, 0.8}, {0, 0, 0}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.description);
    HXL3_help_point on_first(c.first), on_second(c.second);
    // The opposite end lies on the same normal, so it is an equally valid answer when the hint is
    // there. With the hint at (-0.6, -0.8, 0), the point on the larger sphere still has to stay at
    // (3, 4, 0).
    for (const HXL3_vec_3d& end : {c.on_first, -c.on_first}) {
      // The factor places the hint off the surface but on the same side, so the solver has to find
      // the point itself. Both hints are set anew in each round because pair_solve writes its
      // results into them.
      on_first.set_point(1.5 * end);
      on_second.set_point(c.on_second);
      EXPECT_TRUE(c.first.pair_solve(on_first, c.second, on_second, on_first, on_second));
      EXPECT_LT(distance(on_first.point(), end), 1e-12);
      EXPECT_LT(distance(on_second.point(), c.on_second), 1e-12);
    }
  }
}

TEST_F(pairing, chooses_the_same_points_after_a_translation) {
  using model = std::vector<std::pair<HXL3_geo_3d, HXL3_geo_3d>>;
  // The directions (1, 2, 3) and (3, 0, -1) are perpendicular, and most of the pairs share the
  // centre o. That leaves ties, such as the two poles of a sphere cut by a plane through its
  // centre. The second cylinder is shifted by three times its own direction, so its axis still
  // passes through o.
  const auto model_at = [](const HXL3_vec_3d& o) {
    return model{
        {cylinder(o, {1, 2, 3}, 3),
         cylinder(o + HXL3_vec_3d{9, 0, -3}, {3, 0, -1}, 1)},  // a pin through a shaft
        {cylinder(o, {1, 2, 3}, 3), plane(o, {3, 0, -1})},
        {sphere(o, 3), plane(o, {1, 2, 3})},
        {sphere(o, 3), circle(o, {1, 2, 3}, 1)},
        {circle(o, {1, 2, 3}, 2), plane(o, {1, 1, 0})},
        {circle(o, {1, 2, 3}, 2), line(o, {3, 0, -1})},
        {circle(o, {1, 2, 3}, 2), line(o, {1, 2, 3})},
        {circle(o, {1, 2, 3}, 2), line(o + HXL3_vec_3d{1, 2, 3}, {3, 0, -1})},
        {circle(o, {1, 2, 3}, 2), circle(o, {3, 0, -1}, 2)},
    };
  };
  const model at_rest = model_at({});
  random_values random;
  for (int i = 0; i < 100; ++i) {
    const HXL3_vec_3d shift = random.point();
    const model moved = model_at(shift);
    for (std::size_t k = 0; k < moved.size(); ++k) {
      HXL3_vec_3d before, after, on_other;
      at_rest[k].first.pair_solve_2(before, on_other, at_rest[k].second);
      moved[k].first.pair_solve_2(after, on_other, moved[k].second);
      // If rounding decided such a tie, the answer would jump to another point after some shifts,
      // by far more than this tolerance. The tolerance is wide enough for the rounding that the
      // shift itself adds. The point on the other value is not compared.
      EXPECT_LT(distance(before + shift, after), 1e-6) << "pair " << k;
    }
  }
}

// Parallel values can be paired anywhere along the tube, so the distance alone leaves the height
// open. The hints at z = 40 must settle it, or a pair would slide away from where it was put.
TEST_F(pairing, chooses_the_position_along_parallel_values_by_the_hint) {
  const HXL3_geo_3d tube = cylinder({0, 0, 0}, {0, 0, 1}, 1);
  // Each of these reaches the tube's side at x = 5: the line and the plane directly, the cylinder
  // as 6 - 1. The same hint and expected points therefore suit all three.
  for (const HXL3_geo_3d& other :
       {HXL3_geo_3d(line({5, 0, 0}, {0, 0, 1})), HXL3_geo_3d(cylinder({6, 0, 0}, {0, 0, -1}, 1)),
        HXL3_geo_3d(plane({5, 3, 0}, {1, 0, 0}))}) {
    HXL3_help_point on_tube(tube), on_other(other);
    on_tube.set_point({1, 0, 40});
    on_other.set_point({5, 0, 40});
    EXPECT_TRUE(tube.pair_solve(on_tube, other, on_other, on_tube, on_other));
    EXPECT_TRUE(coincident(on_tube.point(), {1, 0, 40}));
    EXPECT_TRUE(coincident(on_other.point(), {5, 0, 40}));
  }
}

}  // namespace
