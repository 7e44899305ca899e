/*
 * Checks that a circle among fixed geometry is placed in closed form. Random circles come with
 * planes, lines, points and spheres derived from them, which therefore fit exactly, and a slightly
 * displaced copy has to return to the original. The constraint list works on the moving circle
 * itself, so results are read from that after solve(). The other tests cover a single contact in
 * space, and contradictory constraints, which must leave the circle alone.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "closed_forms/known_geometry.h"
#include "closed_forms/single_resolver.h"
#include "support/random_values.h"
#include "values/cir_3d.h"
#include "values/pla_3d.h"

namespace {

using kind = HXL3_g_node_type;

// Known geometry around a circle. The distances that hold it in its plane are those of its axis.
struct surroundings {
  surroundings(const HXL3_cir_3d& c, random_values& r) : circle(c), random(r) {}

  HXL3_vec_3d in_plane() { return HXL3_pla_3d(circle).project(random.point()); }
  HXL3_vec_3d on_circle() { return circle.evaluate(random.number(0, 6)).point; }

  void plane() { add(kind::plane, in_plane(), circle.axis.direction, HXL3_COINCIDENT, 0); }
  void axis() { add(kind::line, circle.axis.point, circle.axis.direction, HXL3_CONCENTRIC, 0); }
  void centre_from_point() {
    const HXL3_vec_3d p = in_plane();
    add(kind::point, p, {}, HXL3_DISTANCE, distance(p, circle.axis.point));
  }
  void point_on_it() { add(kind::point, on_circle(), {}, HXL3_COINCIDENT, circle.radius); }
  // The cross product of radius and axis lies in the plane and is perpendicular to the radius, so
  // it is the tangent's direction. The line's own point is shifted along it, away from the
  // contact.
  void tangent_line() {
    const HXL3_vec_3d p = on_circle();
    const HXL3_dir_3d along = unit(cross(p - circle.axis.point, circle.axis.direction));
    add(kind::line, p + random.length() * along, along, HXL3_TANGENT, circle.radius);
  }
  // All points of a circle are equally far from a centre on its axis: with a height of 4 and a
  // radius of 3, the sphere gets a radius of 5.
  void sphere_through_it() {
    const double height = random.length();
    add(kind::sphere, circle.axis.point + height * circle.axis.direction, {}, HXL3_COINCIDENT, 0,
        std::hypot(height, circle.radius));
  }
  void add(kind what, const HXL3_vec_3d& at, const HXL3_dir_3d& d, HXL3_d_type type, double value,
           double radius = 0) {
    known.add(what, {at, d}, radius, type, value);
  }

  HXL3_cir_3d circle;
  random_values& random;
  known_geometry known;
};

struct placing {
  const char* name;
  void (*surround)(surroundings& at);
};
// Each leaves nothing free but a turn of the circle about its own axis. Some have a second
// solution, such as the mirror image of a centre given by two distances.
constexpr placing well_defined[] = {
    {"in a plane, around an axis", [](surroundings& at) { at.plane(), at.axis(); }},
    {"in a plane, at distances of its centre",
     [](surroundings& at) { at.plane(), at.centre_from_point(), at.centre_from_point(); }},
    {"in a plane, through two points",
     [](surroundings& at) { at.plane(), at.point_on_it(), at.point_on_it(); }},
    {"in a plane, tangent to two lines",
     [](surroundings& at) { at.plane(), at.tangent_line(), at.tangent_line(); }},
    {"in a plane, through a point and tangent to a line",
     [](surroundings& at) { at.plane(), at.point_on_it(), at.tangent_line(); }},
    {"on a sphere, around an axis", [](surroundings& at) { at.axis(), at.sphere_through_it(); }},
};

class circle : public testing::Test, protected current_system {};

TEST_F(circle, returns_to_where_it_was_measured) {
  for (const frame& in : frames) {
    current_system system(1e-8 * in.scale, 1000 * in.scale);
    random_values random(in.scale, in.shift);
    for (const placing& c : well_defined) {
      SCOPED_TRACE(std::string(c.name) + ", " + in.name);
      constexpr int rounds = 500;
      int solved = 0;
      for (int round = 0; round < rounds; ++round) {
        surroundings at(HXL3_cir_3d(random.point(), random.direction(), random.length()), random);
        c.surround(at);
        // The start is off by only 1e-4, to scale, and by as much in direction, so that the
        // original is the nearest solution.
        HXL3_geometry moving(
            kind::circle,
            HXL3_geometry_data(HXL3_ray_3d(at.circle.axis.point + 1e-4 * in.scale * random.direction(),
                                           unit(at.circle.axis.direction + 1e-4 * random.direction())),
                               at.circle.radius));
        HXL3_fixed_constraint_list list = at.known.constraints_of(moving);
        const double determined = list.measure();
        // Random points may fall almost together, which determines the circle poorly. Such rounds
        // don't count.
        if (determined < 0.1) continue;
        list.choose(list.freedom_status());
        ASSERT_EQ(list.solve(), HXL3_closed_form::placed);
        ++solved;
        EXPECT_LT(distance(moving.position(), at.circle.axis.point), 1e-6 * in.scale);
        EXPECT_LT(distance(moving.direction(), at.circle.axis.direction), 1e-7);
      }
      // Otherwise the test would pass even if nearly all rounds were skipped: at least 251 of 500
      // have to be solved.
      EXPECT_GT(solved, rounds / 2);
    }
  }
}

TEST_F(circle, is_moved_to_a_single_contact_in_space) {
  random_values random;
  for (int round = 0; round < 100; ++round) {
    surroundings at(HXL3_cir_3d(random.point(), random.direction(), 3), random);
    const HXL3_vec_3d known = random.point();
    at.add(kind::point, known, {}, HXL3_COINCIDENT, 0);
    HXL3_geometry moving(kind::circle, HXL3_geometry_data(at.circle.axis, 3));
    HXL3_fixed_constraint_list list = at.known.constraints_of(moving);
    ASSERT_EQ(list.solve(), HXL3_closed_form::placed);
    EXPECT_LT(HXL3_cir_3d(moving).distance_to_point(known), 1e-8);
    // A translation is enough for one contact, so the circle must not be tilted.
    EXPECT_TRUE(equal(moving.direction(), at.circle.axis.direction));
  }
}

TEST_F(circle, stays_where_it_is_when_its_constraints_cannot_be_met) {
  HXL3_geometry moving(kind::circle, HXL3_geometry_data(HXL3_ray_3d({1, 2, 3}, HXL3_dir_3d::z_axis()), 1));
  known_geometry two_planes;
  // The planes are parallel and 1 apart, so no circle lies in both.
  for (const double height : {0.0, 1.0})
    two_planes.add(kind::plane, {{0, 0, height}, HXL3_dir_3d::z_axis()}, 0, HXL3_COINCIDENT, 0);
  known_geometry small_sphere;
  small_sphere.add(kind::line, {{0, 0, 0}, HXL3_dir_3d::z_axis()}, 0, HXL3_CONCENTRIC, 0);
  // The largest circle on this sphere has a radius of 0.5, but the moving one has 1.
  small_sphere.add(kind::sphere, {{0, 0, 0}, {}}, 0.5, HXL3_COINCIDENT, 0);
  for (const known_geometry* known : {&two_planes, &small_sphere}) {
    HXL3_fixed_constraint_list list = known->constraints_of(moving);
    EXPECT_NE(list.solve(), HXL3_closed_form::placed);
    EXPECT_TRUE(moving.current_transform().is_identity());
  }
}

}  // namespace
