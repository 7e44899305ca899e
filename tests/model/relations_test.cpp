/*
 * Checks the functions that compare two geometries: whether one lies on the other or coincides
 * with it, how their normals face, whether they mirror each other, and what distance or angle
 * separates them. Small factory functions place simple shapes, and tables pair them with answers
 * worked out by hand. Where a relation is symmetric, several tests also swap the arguments. The
 * measuring functions return whether a value exists and pass the value itself through a reference.
 */
#include "model/relations.h"

#include <gtest/gtest.h>

#include <cmath>

#include "model/copy_geometry.h"
#include "model/measure.h"
#include "support/current_system.h"
#include "support/formula_geometry.h"
#include "support/random_values.h"
#include "values/help_point.h"

namespace {

using kind = HXL3_g_node_type;
const double pi = std::acos(-1.0);
// The tables step to either side of this resolution: half of it still counts as touching, twice it
// as apart.
const double lin = 1e-8;
const HXL3_vec_3d o{0, 0, 0};
const HXL3_dir_3d x = HXL3_dir_3d::x_axis(), y = HXL3_dir_3d::y_axis(), z = HXL3_dir_3d::z_axis();
// Halfway between x and z, at 45 degrees to both.
const HXL3_dir_3d slanted = unit(HXL3_vec_3d{1, 0, 1});

// A point has no direction, so z merely fills the place.
HXL3_geometry point(const HXL3_vec_3d& at) { return {kind::point, HXL3_geometry_data({at, z})}; }
HXL3_geometry line(const HXL3_vec_3d& at, const HXL3_dir_3d& d) {
  return {kind::line, HXL3_geometry_data({at, d})};
}
HXL3_geometry plane(const HXL3_vec_3d& at, const HXL3_dir_3d& n) {
  return {kind::plane, HXL3_geometry_data({at, n})};
}
HXL3_geometry circle(const HXL3_vec_3d& centre, const HXL3_dir_3d& axis, double radius) {
  return {kind::circle, HXL3_geometry_data({centre, axis}, radius)};
}
HXL3_geometry cylinder(const HXL3_vec_3d& at, const HXL3_dir_3d& axis, double radius) {
  return {kind::cylinder, HXL3_geometry_data({at, axis}, radius)};
}
HXL3_geometry sphere(const HXL3_vec_3d& centre, double radius) {
  return {kind::sphere, HXL3_geometry_data({centre, z}, radius)};
}

class relations : public testing::Test, protected current_system {
 protected:
  random_values random;
};

TEST_F(relations, recognise_incidence) {
  const struct {
    const char* description;
    HXL3_geometry a, b;
    // Compares the shapes themselves, with both flags false. The circle of radius 3 at height 4
    // lies on the sphere of radius 5 because 9 + 16 = 25; at height 0 it is inside and does not.
    bool lies_on;
    // Compares centres and axes, with both flags true. A circle then counts as its axis, not as a
    // single point: a circle flat in a plane gives false since its axis leaves the plane, while
    // one standing across the plane gives true.
    bool centres_do;
  } cases[] = {
      {"points", point(o), point({0.5 * lin, 0, 0}), true, true},
      {"points apart", point(o), point({2 * lin, 0, 0}), false, false},
      {"a point of a line", point({3, 0, 0}), line({1, 0, 0}, x), true, true},
      {"a point of a circle", point({0, 2, 0}), circle(o, z, 2), true, false},
      {"the centre of a circle", point(o), circle(o, z, 2), false, true},
      {"above a circle", point({0, 2, 0.1}), circle(o, z, 2), false, false},
      {"within the resolution of a circle", point({0, 2, 0.5 * lin}), circle(o, z, 2), true, false},
      {"a point of a plane", point({3, 4, 0}), plane(o, z), true, true},
      {"a point of a cylinder", point({2, 0, 9}), cylinder(o, z, 2), true, false},
      {"a point of a sphere", point({0, 0, 2}), sphere(o, 2), true, false},
      {"opposite lines", line(o, x), line({4, 0, 0}, -x), true, true},
      {"parallel lines", line(o, x), line({4, 1, 0}, x), false, false},
      {"a line in a plane", line({0, 0, 0.5 * lin}, x), plane(o, z), true, true},
      {"a line above a plane", line({0, 0, 2 * lin}, x), plane(o, z), false, false},
      {"a line through a plane", line(o, slanted), plane(o, z), false, false},
      {"a ruling", line({0, 2, 5}, z), cylinder(o, z, 2), true, false},
      {"an axis", line({0, 0, 5}, z), cylinder(o, z, 2), false, true},
      {"a line at a sphere", line({0, 2, 0}, x), sphere(o, 2), false, false},
      {"a line at a circle", line({0, 2, 0}, x), circle(o, z, 2), false, false},
      {"circles", circle(o, z, 2), circle(o, -z, 2), true, true},
      {"concentric circles", circle(o, z, 2), circle(o, z, 3), false, true},
      {"a circle in a plane", circle({1, 2, 0}, z, 2), plane(o, z), true, false},
      {"a circle across a plane", circle({1, 2, 0}, x, 2), plane(o, z), false, true},
      {"a circle around a cylinder", circle({0, 0, 7}, z, 2), cylinder(o, z, 2), true, true},
      {"a small circle of a sphere", circle({0, 0, 4}, z, 3), sphere(o, 5), true, true},
      {"a circle within a sphere", circle(o, z, 3), sphere(o, 5), false, true},
      {"opposite planes", plane(o, z), plane({1, 2, 0}, -z), true, true},
      {"crossing planes", plane(o, z), plane(o, x), false, false},
      {"cylinders", cylinder(o, z, 2), cylinder({0, 0, 9}, -z, 2), true, true},
      {"spheres", sphere(o, 2), sphere(o, 2), true, true},
      {"concentric spheres", sphere(o, 2), sphere(o, 3), false, true},
      {"a cylinder and a plane", cylinder({0, 0, 2}, x, 2), plane(o, z), false, false},
  };
  const HXL3_transform_3d motion = random.motion();
  // Taken by value, because the transforms of both shapes are set below.
  for (auto c : cases) {
    SCOPED_TRACE(c.description);
    // The same motion for both leaves their relative place alone, so the answers must be those of
    // the unmoved pair.
    for (const HXL3_transform_3d& place : {HXL3_transform_3d(), motion}) {
      c.a.set_transform(place);
      c.b.set_transform(place);
      EXPECT_EQ(HXL3_lies_on(c.a, false, c.b, false), c.lies_on);
      // The relation must hold in either order, even for a point and a plane.
      EXPECT_EQ(HXL3_lies_on(c.b, false, c.a, false), c.lies_on);
      EXPECT_EQ(HXL3_lies_on(c.a, true, c.b, true), c.centres_do);
    }
  }
}

TEST_F(relations, compare_copies_by_their_motion) {
  formula_curve curve(circle_formula({5, 0, 0}, 2), {0, 2 * pi, true});
  formula_sweep sweep(circle_formula({5, 0, 0}, 2), {0, 2 * pi, true});
  // Same formula and range as `curve`, but a separate object.
  const formula_curve twin(circle_formula({5, 0, 0}, 2), {0, 2 * pi, true});
  // evaluated geometry of different objects can't be compared
  EXPECT_FALSE(HXL3_lies_on(curve, false, twin, false));

  // Sliding along z maps the sweep onto itself, but lifts the curve out of its plane.
  const HXL3_transform_3d slide = HXL3_transform_3d::translation_by({0, 0, 3});
  // A quarter turn with sine 1 and cosine 0. The circle about {5, 0, 0} with radius 2 passes
  // through {7, 0, 0}, and its centre goes to {7, -2, 0}. One point or ruling stays in common,
  // which must not be taken for coincidence.
  const HXL3_transform_3d turn = HXL3_transform_3d::rotation_about({7, 0, 0}, z, 1, 0);  // about a ruling
  const struct {
    HXL3_geometry& source;
    HXL3_transform_3d motion;
    bool lies_on;
  } cases[] = {
      {curve, {}, true}, {curve, slide, false}, {curve, turn, false},
      {sweep, {}, true}, {sweep, slide, true},  {sweep, turn, false},
  };
  for (const auto& c : cases) {
    HXL3_copy_geometry copy(c.source);
    copy.set_transform(c.motion);
    EXPECT_EQ(HXL3_lies_on(c.source, false, copy, false), c.lies_on);
  }
}

TEST_F(relations, recognise_coincidence_for_either_alignment) {
  // Circles and spheres with a common centre count as the same place whatever their radii, but
  // coaxial cylinders of radius 2 and 3 don't. Lying on the other is not enough either, as the
  // line in a plane shows.
  const struct {
    const char* description;
    HXL3_geometry a, b;
    bool same_place;
  } cases[] = {
      {"lines", line(o, x), line({4, 0, 0}, x), true},
      {"opposite lines", line(o, x), line({4, 0, 0}, -x), true},
      {"opposite planes", plane(o, z), plane(o, -z), true},
      {"opposite cylinders", cylinder(o, z, 2), cylinder(o, -z, 2), true},
      {"coaxial cylinders", cylinder(o, z, 2), cylinder(o, z, 3), false},
      {"opposite circles", circle(o, z, 2), circle(o, -z, 2), true},
      {"concentric circles", circle(o, z, 2), circle(o, z, 3), true},
      {"crossing circles", circle(o, z, 2), circle(o, x, 2), false},
      {"concentric spheres", sphere(o, 2), sphere(o, 3), true},
      {"a line in a plane", line(o, x), plane(o, z), false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.description);
    EXPECT_EQ(HXL3_same_place(c.a, c.b), c.same_place);
  }
}

TEST_F(relations, compare_surface_normals) {
  // Normals of balls and tubes point outwards, and are compared where the shapes touch. A ball at
  // height 3 touches its shell from inside, 3 + 2 = 5, and the normals agree; at height 7 it
  // touches from outside, 7 - 2 = 5, and they oppose each other. The ball on the floor has its
  // normal pointing down at the contact, against the plane's z.
  const struct {
    const char* description;
    HXL3_geometry a, b;
    HXL3_surface_orientation facing;
  } cases[] = {
      {"a ball in its shell", sphere({0, 0, 3}, 2), sphere(o, 5), HXL3_SURFACE_ORIENTATION_ALIGN},
      {"balls side by side", sphere({0, 0, 7}, 2), sphere(o, 5), HXL3_SURFACE_ORIENTATION_ANTI_ALIGN},
      {"a ball in a tube", sphere({3, 0, 9}, 2), cylinder(o, z, 5), HXL3_SURFACE_ORIENTATION_ALIGN},
      {"a ball on the floor", sphere({0, 0, 2}, 2), plane(o, z), HXL3_SURFACE_ORIENTATION_ANTI_ALIGN},
      {"a ball below the floor", sphere({0, 0, -2}, 2), plane(o, z), HXL3_SURFACE_ORIENTATION_ALIGN},
      {"facing planes", plane(o, z), plane(o, -z), HXL3_SURFACE_ORIENTATION_ANTI_ALIGN},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.description);
    EXPECT_EQ(HXL3_tangency_side(c.a, c.b), c.facing);
    // Exchanging the two must not change which way they face.
    EXPECT_EQ(HXL3_tangency_side(c.b, c.a), c.facing);
  }
}

TEST_F(relations, compare_directions_and_positions) {
  // The directions need not be exactly opposite: these are 135 degrees apart.
  EXPECT_TRUE(HXL3_directions_opposed(line(o, x), line(o, -slanted)));
}

TEST_F(relations, recognise_mirror_images) {
  const HXL3_geometry mirror = plane(o, x), set(kind::set, {});
  // The centres are mirror images in the plane x = 0, but the radii 4 and 5 differ.
  EXPECT_FALSE(HXL3_symmetric_about(sphere({1, 2, 3}, 4), sphere({-1, 2, 3}, 5), mirror));
  EXPECT_FALSE(HXL3_symmetric_about(set, set, mirror));  // rigid sets can't be compared
}

// --- Distances and angles ---

TEST_F(relations, measure_distances_between_centres) {
  const struct {
    const char* description;
    HXL3_geometry a, b;
    // Measured from centres and axes, so radii play no part. The upright circle of radius 9 is at
    // distance 3 although it cuts the plane, and the cylinder and sphere are 5 apart by {3, 4}.
    double distance;
    // False where the two are not parallel, so that no single distance exists; the value is then
    // 0.
    bool is_measured;
  } cases[] = {
      {"points", point(o), point({3, 4, 0}), 5, true},
      {"a point and a line", point({7, 3, 4}), line(o, x), 5, true},
      {"skew lines", line(o, x), line({5, 5, 2}, y), 2, true},
      {"parallel lines", line(o, x), line({9, 3, 4}, -x), 5, true},
      {"a point and a plane", point({5, 5, 3}), plane(o, z), 3, true},
      {"a line along a plane", line({0, 0, 3}, x), plane(o, z), 3, true},
      {"a line through a plane", line({0, 0, 3}, slanted), plane(o, z), 0, false},
      {"parallel planes", plane(o, z), plane({1, 2, 3}, -z), 3, true},
      {"crossing planes", plane(o, z), plane({9, 0, 0}, x), 0, false},
      {"a circle flat above a plane", circle({0, 0, 2}, z, 9), plane(o, z), 2, true},
      {"an upright one", circle({0, 0, 3}, x, 9), plane(o, z), 3, true},
      {"a tilted one", circle({0, 0, 3}, slanted, 9), plane(o, z), 0, false},
      {"cylinder and sphere", cylinder(o, z, 1), sphere({3, 4, 9}, 1), 5, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.description);
    // Both orders are tried through pointers, without copying the geometry.
    for (const auto& [a, b] : {std::pair(&c.a, &c.b), std::pair(&c.b, &c.a)}) {
      // Starts at -1 so that the expected 0 of an unmeasured pair shows that the value was
      // written.
      double distance = -1;
      EXPECT_EQ(HXL3_distance_between(*a, *b, distance), c.is_measured);
      EXPECT_NEAR(distance, c.distance, 1e-12);
    }
  }

  double distance = -1;
  const formula_curve curve(circle_formula(o, 2), {0, 2 * pi, true});
  // Unlike the pairs in the table, a curve given by a formula leaves the output untouched, so the
  // -1 must survive.
  EXPECT_FALSE(HXL3_distance_between(point(o), curve, distance));
  EXPECT_EQ(distance, -1);
  EXPECT_TRUE(is_zero(HXL3_offset_between(plane({0, 0, 5}, z), curve)));
  // Between the surfaces, 9 - 1 - 2 = 6 remain. The last flag in the call after it measures the
  // second sphere from its centre, which gives 9 - 1 = 8.
  EXPECT_TRUE(HXL3_closest_distance(sphere(o, 1), sphere({9, 0, 0}, 2), distance));
  EXPECT_NEAR(distance, 6, 1e-12);
  EXPECT_TRUE(HXL3_closest_distance(sphere(o, 1), sphere({9, 0, 0}, 2), distance, false, true));
  EXPECT_NEAR(distance, 8, 1e-12);
  // The line rises at 45 degrees and crosses the plane, so there is no distance to report.
  EXPECT_FALSE(HXL3_closest_distance(line(o, slanted), plane({0, 0, 1}, z), distance));
}

TEST_F(relations, measure_angles) {
  const HXL3_geometry up = line(o, z), down = line(o, -z), aslant = line(o, slanted);
  // Without an axis the angle lies between 0 and pi. With one it is counted about that axis up to
  // a full turn: from x to y is a quarter about z, but three quarters about -z. The slanted axis
  // is not perpendicular to both directions, so the result is false, though the plain angle is
  // still given.
  const struct {
    HXL3_dir_3d a, b;
    const HXL3_geometry* axis;
    double angle;
    bool is_measured;
  } cases[] = {
      {x, y, nullptr, pi / 2, true},       {x, -x, nullptr, pi, true},      {x, x, nullptr, 0, true},
      {x, y, &up, pi / 2, true},           {x, y, &down, 3 * pi / 2, true}, {x, y, &aslant, pi / 2, false},
      {x, slanted, nullptr, pi / 4, true},
  };
  for (const auto& c : cases) {
    double angle = -1;
    // A line and a plane are paired on purpose: the plane takes part with its normal, just as the
    // line does with its direction.
    EXPECT_EQ(HXL3_angle_between(line(o, c.a), plane(o, c.b), angle, c.axis), c.is_measured);
    EXPECT_NEAR(angle, c.angle, 1e-12);
  }
}

}  // namespace
