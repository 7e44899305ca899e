/*
 * Checks that a plane is placed correctly from known geometry. A plane is drawn at random, an
 * entry of the table adds points, lines and planes whose angles and distances hold for it, and a
 * slightly disturbed copy must then be solved back to the first place. Because the values are
 * taken from the undisturbed plane, a solution exists before the solver runs. Further tests cover
 * constraints that contradict each other or are too many, and planes defined by symmetry to two
 * other geometries.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "closed_forms/known_geometry.h"
#include "closed_forms/single_resolver.h"
#include "support/random_values.h"
#include "values/pla_3d.h"

namespace {

using kind = HXL3_g_node_type;

constexpr double right_angle = std::numbers::pi / 2;

// Known geometry around a plane, and how the plane is held by that.
struct surroundings {
  surroundings(const HXL3_pla_3d& p, random_values& r) : plane(p), random(r) {}

  // The arc tangent of sine and cosine gives an angle from 0 to pi and stays accurate near both
  // ends, where an arc cosine would lose digits. This matters when d is the normal itself and the
  // angle is 0.
  void angle_to(const HXL3_dir_3d& d) {
    known.add(kind::line, {random.point(), d}, 0, HXL3_ANGLE,
              std::atan2(length(cross(plane.normal, d)), dot(plane.normal, d)));
  }
  void angle() { angle_to(random.direction()); }
  HXL3_dir_3d in_plane() { return unit(cross(plane.normal, random.direction())); }
  // The right angle is not measured here, so d must lie in the plane, as a direction from
  // in_plane() does. Any other d would make a constraint that the plane doesn't meet.
  void across(const HXL3_dir_3d& d) {
    known.add(kind::line, {random.point(), d}, 0, HXL3_PERPENDICULAR, right_angle);
  }

  // Clearly on one side, where it stays when the plane is disturbed.
  HXL3_vec_3d aside() {
    const HXL3_vec_3d p = random.point();
    // A point too close to the plane is dropped and the recursion draws both a new point and a new
    // length to compare with.
    return plane.distance_to_point(p) > 0.1 * random.length() ? p : aside();
  }
  void point() { distance_from(kind::point, aside(), {}); }
  // The distance is measured at one point of the line, so it holds for the whole line only when d
  // is parallel to the plane.
  void line_along(const HXL3_dir_3d& d) { distance_from(kind::line, aside(), d); }
  void parallel_plane() { distance_from(kind::plane, aside(), -plane.normal); }
  void line_in_plane() {
    known.add(kind::line, {plane.project(random.point()), in_plane()}, 0, HXL3_COINCIDENT, 0);
  }
  void distance_from(kind what, const HXL3_vec_3d& p, const HXL3_dir_3d& d) {
    known.add(what, {p, d}, 0, HXL3_DISTANCE, plane.distance_to_point(p));
  }

  HXL3_pla_3d plane;
  random_values& random;
  known_geometry known;
};

struct placing {
  const char* name;
  void (*surround)(surroundings& at);
};

// A plane has three degrees of freedom, two in its normal and one along it. A distance from a
// point takes one, a distance from a line takes two since the line must also run parallel, and a
// parallel plane takes all three.
constexpr placing well_defined[] = {
    {"three points",
     [](surroundings& at) {
       for (int i = 0; i < 3; ++i) at.point();
     }},
    {"an angle and two points",
     [](surroundings& at) {
       at.angle();
       for (int i = 0; i < 2; ++i) at.point();
     }},
    {"two angles and a point",
     [](surroundings& at) {
       for (int i = 0; i < 2; ++i) at.angle();
       at.point();
     }},
    {"two angles and a line",
     [](surroundings& at) {
       // One direction serves both calls: the line at a distance already needs a normal square to
       // it, so the right angle repeats that condition and the first angle supplies the remaining
       // one.
       const HXL3_dir_3d along = at.in_plane();
       at.angle();
       at.across(along);
       at.line_along(along);
     }},
    {"a line and a point", [](surroundings& at) { at.line_along(at.in_plane()), at.point(); }},
    {"a line, its direction and a point",
     [](surroundings& at) {
       const HXL3_dir_3d along = at.in_plane();
       at.across(along);
       at.line_along(along);
       at.point();
     }},
    {"two parallel lines",
     [](surroundings& at) {
       const HXL3_dir_3d along = at.in_plane();
       at.across(along);
       for (int i = 0; i < 2; ++i) at.line_along(along);
     }},
    {"two lines that lie in it", [](surroundings& at) { at.line_in_plane(), at.line_in_plane(); }},
    {"a parallel plane", [](surroundings& at) { at.parallel_plane(); }},
    {"a parallel direction and a plane",
     [](surroundings& at) { at.angle_to(at.plane.normal), at.parallel_plane(); }},
};

class plane : public testing::Test, protected current_system {};

TEST_F(plane, returns_to_where_it_was_measured) {
  for (const frame& in : frames) {
    // Both arguments grow with the frame, as do the disturbance and the accepted error below, so a
    // frame of another scale is tested equally strictly.
    current_system system(1e-8 * in.scale, 1000 * in.scale);
    random_values random(in.scale, in.shift);
    for (const placing& c : well_defined) {
      SCOPED_TRACE(std::string(c.name) + ", " + in.name);
      int solved = 0;
      constexpr int rounds = 500;
      for (int round = 0; round < rounds; ++round) {
        surroundings at({random.point(), random.direction()}, random);
        c.surround(at);
        // Adding 0.02 of a unit vector tilts the normal by about 1.1 degrees at most.
        const HXL3_dir_3d turned = unit(at.plane.normal + 0.02 * random.direction());
        HXL3_geometry moving(
            kind::plane,
            HXL3_geometry_data(HXL3_ray_3d(at.plane.point + 0.05 * in.scale * random.direction(), turned)));
        HXL3_fixed_constraint_list list = at.known.constraints_of(moving);
        if (list.measure() < 0.2) {  // what is nearly dependent moves far, or to the other solution
          ++solved;
          continue;
        }
        // The solution is chosen from the disturbed position, before solving moves the plane.
        list.choose(list.freedom_status());
        ASSERT_EQ(list.solve(), HXL3_closed_form::placed);
        const HXL3_pla_3d found(moving);
        solved += distance(found.normal, at.plane.normal) < 1e-7 &&
                  found.distance_to_point(at.plane.point) < 1e-6 * in.scale;
      }
      // Skipped rounds count as solved, so at least 495 of the 500 have to be either skipped or
      // back in place.
      EXPECT_GE(solved, rounds * 99 / 100);
    }
  }
}

TEST_F(plane, stays_where_it_is_when_its_constraints_cannot_be_met) {
  const HXL3_ray_3d start({1, 2, 3}, HXL3_dir_3d::z_axis());
  HXL3_geometry moving(kind::plane, HXL3_geometry_data(start));
  known_geometry apart;  // nowhere is it so much nearer to one than to the other
  // The distances of one plane from two points differ by no more than the points are apart. Here
  // they are 1 apart and the distances 1 and 9 differ by 8, so no plane fits.
  apart.add(kind::point, {{0, 0, 0}, {}}, 0, HXL3_DISTANCE, 1);
  apart.add(kind::point, {{1, 0, 0}, {}}, 0, HXL3_DISTANCE, 9);
  HXL3_fixed_constraint_list list = apart.constraints_of(moving);
  EXPECT_EQ(list.solve(), HXL3_closed_form::failed);
  EXPECT_TRUE(moving.current_transform().is_identity());

  known_geometry many;
  // The points (0, 0), (1, 1), (2, 4) and (3, 9) lie on a parabola, no three in line. Four
  // distances are one more than a plane's three degrees of freedom can take.
  for (int i = 0; i < 4; ++i) many.add(kind::point, {{1.0 * i, 1.0 * i * i, 0}, {}}, 0, HXL3_DISTANCE, 1);
  HXL3_fixed_constraint_list too_many = many.constraints_of(moving);
  EXPECT_LT(too_many.freedom_status().code, 0);
}

TEST_F(plane, is_a_mirror_image_or_lies_halfway) {
  using std::numbers::sqrt2;
  const HXL3_dir_3d x = HXL3_dir_3d::x_axis(), y = HXL3_dir_3d::y_axis(), z = HXL3_dir_3d::z_axis();
  const HXL3_dir_3d slanted(1 / sqrt2, 1 / sqrt2, 0);
  // With HXL3_STAR_ARM the result is the first plane mirrored in the second: x = 1 mirrored in x =
  // 3 gives x = 5 with its normal reversed. With HXL3_STAR_PLANE it lies halfway between the two.
  // For two planes its normal follows the first normal minus the second, so x and -y give the
  // slanted one.
  const struct {
    kind what;
    HXL3_ray_3d first, second;
    std::int32_t type;
    HXL3_pla_3d expected;
  } cases[] = {
      {kind::plane, {{1, 0, 0}, x}, {{3, 0, 0}, x}, HXL3_STAR_ARM, {{5, 0, 0}, -x}},
      {kind::plane, {{1, 0, 0}, x}, {{1, 1, 0}, slanted}, HXL3_STAR_ARM, {{0, 1, 0}, -y}},
      {kind::point, {{1, 0, 0}, z}, {{3, 0, 0}, z}, HXL3_STAR_PLANE, {{2, 0, 0}, x}},
      {kind::line, {{1, 0, 0}, z}, {{3, 0, 5}, z}, HXL3_STAR_PLANE, {{2, 0, 0}, x}},
      {kind::plane, {{1, 0, 0}, x}, {{3, 0, 0}, -x}, HXL3_STAR_PLANE, {{2, 0, 0}, x}},
      {kind::plane, {{0, 0, 0}, x}, {{0, 0, 0}, -y}, HXL3_STAR_PLANE, {{0, 0, 0}, slanted}},
  };
  for (const auto& c : cases) {
    HXL3_geometry moving(kind::plane, HXL3_geometry_data(HXL3_ray_3d({7, 8, 9}, unit({1, 0.1, 0.2}))));
    const HXL3_geometry first(c.what, HXL3_geometry_data(c.first));
    // A mirror is a plane whatever is mirrored in it, while the halfway cases take two geometries
    // of the same kind.
    const HXL3_geometry second(c.type == HXL3_STAR_ARM ? kind::plane : c.what, HXL3_geometry_data(c.second));
    HXL3_fixed_constraint constraint(moving, first, c.type, 1);
    // The constraint keeps only a pointer, so second has to live until the list is solved.
    constraint.third_geometry = &second;
    constraint.alignment = {1, 1, HXL3_alignment_code::meaning::symmetric};
    HXL3_fixed_constraint_list list(moving, false);
    list.add(constraint);
    ASSERT_EQ(list.solve(), HXL3_closed_form::placed);
    EXPECT_TRUE(HXL3_pla_3d(moving).coincides(c.expected));
  }
}

}  // namespace
