/*
 * Checks that a point is placed correctly from its distances to known planes, lines, points and
 * circles. Each table entry surrounds a random point with geometry and records the values measured
 * at that point, so the point itself is a solution. The tests then disturb the point, move the
 * known geometry or step through the other solutions, and compare the result with the expected
 * position or with the remaining error. One table leaves no freedom and the other leaves some,
 * which decides whether an exact position can be expected.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "closed_forms/known_geometry.h"
#include "support/random_values.h"
#include "values/pla_3d.h"

namespace {

using kind = HXL3_g_node_type;

// Known geometry around a point, and how far the point is from it.
struct surroundings {
  explicit surroundings(const HXL3_vec_3d& p) : point(p) {}

  // The distance is signed: it is negative when the point lies behind the plane, seen along its
  // normal. That sign is what tells the two sides apart.
  void plane(const HXL3_vec_3d& through, const HXL3_dir_3d& normal) {
    known.add(kind::plane, {through, normal}, 0, HXL3_DISTANCE, dot(point - through, normal));
  }
  void line(const HXL3_vec_3d& through, const HXL3_dir_3d& along) {
    const HXL3_ray_3d line(through, along);
    known.add(kind::line, line, 0, HXL3_DISTANCE, line.distance_to_point(point));
  }
  void centre(const HXL3_vec_3d& at) {
    known.add(kind::point, {at, {}}, 0, HXL3_DISTANCE, distance(at, point));
  }
  // Lays a circle through the point: its radius is the distance from the centre, and its axis is
  // made square to the spoke between them. The centre must differ from the point, and axis_like
  // must not run along the spoke, or there is no direction left to normalize.
  void circle(const HXL3_vec_3d& centre, const HXL3_dir_3d& axis_like) {
    const HXL3_dir_3d across = unit(point - centre);
    // Taking away the part along the spoke leaves the part square to it. With a spoke along x,
    // (0.6, 0, 0.8) becomes (0, 0, 0.8) and then the z axis.
    const HXL3_dir_3d axis = unit(axis_like - dot(axis_like, across) * across);
    known.add(kind::circle, {centre, axis}, distance(centre, point), HXL3_COINCIDENT, 0);
  }

  // How far another point is from meeting the worst of them.
  double error(const HXL3_vec_3d& other) {
    HXL3_geometry moving(kind::point, HXL3_geometry_data({other, {}}));
    const HXL3_fixed_constraint_list list = known.constraints_of(moving);
    double worst = 0;
    for (int i = 0; i < list.count(); ++i)
      worst = std::max(worst, std::abs(measure(list[i], other) - list[i].value));
    return worst;
  }
  // Has to measure as the methods above did when they recorded the values, with a sign for planes
  // and without one for lines and points. For a circle the recorded value is 0, so its distance is
  // the error itself.
  static double measure(const HXL3_fixed_constraint& to, const HXL3_vec_3d& p) {
    switch (to.fixed_kind()) {
      case kind::plane: return dot(p - to.plane().point, to.plane().normal);
      case kind::line: return to.ray().distance_to_point(p);
      case kind::circle: return to.circle().distance_to_point(p);
      default: return distance(p, to.point());
    }
  }

  HXL3_vec_3d point;
  known_geometry known;
};

struct placing {
  const char* name;
  void (*surround)(surroundings& at, random_values& random);
};

// The cross product is square to d, so a line with this direction runs along a plane whose normal
// is d. The random direction must not be parallel to d.
HXL3_dir_3d across(const HXL3_dir_3d& d, random_values& random) { return unit(cross(d, random.direction())); }

// A point needs three conditions. A plane, a line or another point at a distance gives one each,
// while a circle or a line that passes through the point gives two. Entries with two of the latter
// hold four conditions, which agree because they were all taken from the same point.
constexpr placing well_defined[] = {
    {"three planes",
     [](surroundings& at, random_values& random) {
       for (int i = 0; i < 3; ++i) at.plane(random.point(), random.direction());
     }},
    {"two planes and a line",
     [](surroundings& at, random_values& random) {
       for (int i = 0; i < 2; ++i) at.plane(random.point(), random.direction());
       at.line(random.point(), random.direction());
     }},
    {"two planes and a point",
     [](surroundings& at, random_values& random) {
       for (int i = 0; i < 2; ++i) at.plane(random.point(), random.direction());
       at.centre(random.point());
     }},
    {"a plane and two lines, one of them along the plane",
     [](surroundings& at, random_values& random) {
       const HXL3_dir_3d normal = random.direction();
       at.plane(random.point(), normal);
       at.line(random.point(), random.direction());
       at.line(random.point(), across(normal, random));
     }},
    {"a plane and two parallel lines",
     [](surroundings& at, random_values& random) {
       const HXL3_dir_3d along = random.direction();
       at.plane(random.point(), random.direction());
       // Parallel lines at given distances describe two parallel cylinders, which meet in straight
       // lines along the shared direction. The plane then picks a point on one of these.
       for (int i = 0; i < 2; ++i) at.line(random.point(), along);
     }},
    {"a plane, a line along it and a point",
     [](surroundings& at, random_values& random) {
       const HXL3_dir_3d normal = random.direction();
       at.plane(random.point(), normal);
       at.line(random.point(), across(normal, random));
       at.centre(random.point());
     }},
    {"a plane, a line across it and a point",
     [](surroundings& at, random_values& random) {
       const HXL3_dir_3d normal = random.direction();
       at.plane(random.point(), normal);
       // The line runs along the normal, so the plane cuts its cylinder in a circle rather than an
       // ellipse.
       at.line(random.point(), normal);
       at.centre(random.point());
     }},
    {"a plane, a line and a point of the line",
     [](surroundings& at, random_values& random) {
       const HXL3_vec_3d on_line = random.point();
       at.plane(random.point(), random.direction());
       at.line(on_line, random.direction());
       // The centre of the sphere lies on the axis of the cylinder, a special position that
       // independent random draws would hardly ever produce.
       at.centre(on_line);
     }},
    {"a plane and two points",
     [](surroundings& at, random_values& random) {
       at.plane(random.point(), random.direction());
       for (int i = 0; i < 2; ++i) at.centre(random.point());
     }},
    {"three lines, two of them parallel",
     [](surroundings& at, random_values& random) {
       const HXL3_dir_3d along = random.direction();
       at.line(random.point(), along);
       at.line(random.point(), random.direction());
       at.line(random.point(), along);
     }},
    {"two parallel lines and a point",
     [](surroundings& at, random_values& random) {
       const HXL3_dir_3d along = random.direction();
       for (int i = 0; i < 2; ++i) at.line(random.point(), along);
       at.centre(random.point());
     }},
    {"two lines and the point where they meet",
     [](surroundings& at, random_values& random) {
       const HXL3_vec_3d meeting = random.point();
       for (int i = 0; i < 2; ++i) at.line(meeting, random.direction());
       at.centre(meeting);
     }},
    {"a line and two points that lie along it",
     [](surroundings& at, random_values& random) {
       const HXL3_dir_3d along = random.direction();
       const HXL3_vec_3d first = random.point();
       at.line(random.point(), along);
       at.centre(first);
       // The two centres are joined by a direction parallel to the line, though neither of them
       // lies on it in general.
       at.centre(first + random.length() * along);
     }},
    {"a line and two points in line with a point of it",
     [](surroundings& at, random_values& random) {
       const HXL3_vec_3d meeting = random.point();
       const HXL3_dir_3d along = random.direction();
       at.line(meeting, random.direction());
       // The centres lie on opposite sides of meeting, so the straight line through them crosses
       // the known line there.
       at.centre(meeting + random.length() * along);
       at.centre(meeting - random.length() * along);
     }},
    {"three points",
     [](surroundings& at, random_values& random) {
       for (int i = 0; i < 3; ++i) at.centre(random.point());
     }},
    {"a line through the point, and a distance from another",
     [](surroundings& at, random_values& random) {
       const HXL3_dir_3d along = random.direction();
       // The line passes through the point, but the place that defines it is a random length away.
       // The solver can't take that place for the answer.
       at.line(at.point + random.length() * along, along);
       at.line(random.point(), random.direction());
     }},
    {"two lines through the point",
     [](surroundings& at, random_values& random) {
       for (int i = 0; i < 2; ++i) at.line(at.point, random.direction());
     }},
    {"a circle and a plane",
     [](surroundings& at, random_values& random) {
       at.circle(random.point(), random.direction());
       at.plane(random.point(), random.direction());
     }},
    {"a circle and a point",
     [](surroundings& at, random_values& random) {
       at.circle(random.point(), random.direction());
       at.centre(random.point());
     }},
    {"two circles in one plane",
     [](surroundings& at, random_values& random) {
       const HXL3_dir_3d axis = random.direction();
       // The centres are projected into the plane through the point that is square to axis. The
       // spoke is then already square to it, so circle() keeps the axis apart from rounding and
       // both circles lie in one plane.
       for (int i = 0; i < 2; ++i) at.circle(HXL3_pla_3d(at.point, axis).project(random.point()), axis);
     }},
    {"two circles that cross in one point",
     [](surroundings& at, random_values& random) {
       for (int i = 0; i < 2; ++i) at.circle(random.point(), random.direction());
     }},
};

TEST(point, returns_to_where_it_was_measured) {
  for (const frame& in : frames) {
    current_system system(1e-8 * in.scale, 1000 * in.scale);
    random_values random(in.scale, in.shift);
    for (const placing& each : well_defined)
      for (int round = 0; round < 2000; ++round) {
        SCOPED_TRACE(std::string(each.name) + " " + in.name + ", round " + std::to_string(round));
        surroundings at(random.point());
        each.surround(at, random);

        // The start is a little off, so that the solution has to be recognized from a position
        // that doesn't meet the constraints exactly.
        const HXL3_vec_3d start = at.point + 1e-5 * in.scale * random.direction();
        HXL3_geometry moving(kind::point, HXL3_geometry_data({start, {}}));
        HXL3_fixed_constraint_list first = at.known.constraints_of(moving);
        const double measure = first.measure();
        EXPECT_GE(measure, 0.0);
        if (measure < 0.01) continue;  // its solutions nearly coincide
        // Records which of the solutions is meant while the point is still close to it. After the
        // motion, nearness can no longer tell them apart.
        const HXL3_freedom_status chosen = first.freedom_status();
        EXPECT_GE(chosen.code, 0);

        // The known geometry moves far away, and the point is still where it was.
        const HXL3_transform_3d motion = random.motion();
        at.known.move(motion);
        EXPECT_EQ(at.known.constraints_of(moving, &chosen).solve(), HXL3_closed_form::placed);
        // The whole arrangement moved rigidly, so the expected place is the measured point carried
        // along by the same motion.
        EXPECT_LT(distance(moving.position(), motion.apply_to_point(at.point)), 1e-6 * in.scale);
      }
  }
}

TEST(point, can_go_to_its_mirror_solutions) {
  current_system system;
  random_values random;
  for (const placing& each : well_defined) {
    SCOPED_TRACE(each.name);
    surroundings at(random.point());
    each.surround(at, random);
    HXL3_geometry moving(kind::point, HXL3_geometry_data({at.point, {}}));
    HXL3_freedom_status chosen = at.known.constraints_of(moving).freedom_status();
    // Each free bit doubles the number of solutions to try, so two bits give four rounds.
    const int choices = 1 << chosen.n_free_bits();
    for (int i = 0; i < choices; ++i, chosen.next_choice()) {
      // A fresh point for each choice keeps the result of one from becoming the start of the next.
      HXL3_geometry other(kind::point, HXL3_geometry_data({at.point, {}}));
      const HXL3_closed_form result = at.known.constraints_of(other, &chosen).solve();
      // The first choice was taken at the measured point and must leave it there. The others may
      // have no real solution, but if they are placed they must meet the constraints as well.
      EXPECT_TRUE(i > 0 || coincident(other.position(), at.point));
      EXPECT_TRUE(result == HXL3_closed_form::failed || at.error(other.position()) < 1e-8);
    }
  }
}

// Constraints that leave it some freedom move it no farther than they must.
constexpr placing under_defined[] = {
    {"a plane",
     [](surroundings& at, random_values& random) { at.plane(random.point(), random.direction()); }},
    {"a line", [](surroundings& at, random_values& random) { at.line(random.point(), random.direction()); }},
    {"a point", [](surroundings& at, random_values& random) { at.centre(random.point()); }},
    {"two planes",
     [](surroundings& at, random_values& random) {
       for (int i = 0; i < 2; ++i) at.plane(random.point(), random.direction());
     }},
    {"a plane and a line",
     [](surroundings& at, random_values& random) {
       at.plane(random.point(), random.direction());
       at.line(random.point(), random.direction());
     }},
    {"a plane and a line along it",
     [](surroundings& at, random_values& random) {
       const HXL3_dir_3d normal = random.direction();
       at.plane(random.point(), normal);
       at.line(random.point(), across(normal, random));
     }},
    {"a plane and a point",
     [](surroundings& at, random_values& random) {
       at.plane(random.point(), random.direction());
       at.centre(random.point());
     }},
    {"two parallel lines",
     [](surroundings& at, random_values& random) {
       const HXL3_dir_3d along = random.direction();
       for (int i = 0; i < 2; ++i) at.line(random.point(), along);
     }},
    {"a line and a point",
     [](surroundings& at, random_values& random) {
       at.line(random.point(), random.direction());
       at.centre(random.point());
     }},
    {"a line and a point of it",
     [](surroundings& at, random_values& random) {
       const HXL3_vec_3d on_line = random.point();
       at.line(on_line, random.direction());
       at.centre(on_line);
     }},
    {"two points",
     [](surroundings& at, random_values& random) {
       for (int i = 0; i < 2; ++i) at.centre(random.point());
     }},
    {"a line through it",
     [](surroundings& at, random_values& random) { at.line(at.point, random.direction()); }},
    {"a circle",
     [](surroundings& at, random_values& random) { at.circle(random.point(), random.direction()); }},
};

TEST(point, keeps_the_place_that_its_constraints_leave_it) {
  current_system system;
  random_values random;
  for (const placing& each : under_defined)
    for (int round = 0; round < 2000; ++round) {
      SCOPED_TRACE(std::string(each.name) + ", round " + std::to_string(round));
      surroundings at(random.point());
      each.surround(at, random);
      // The point starts 1e-4 away from a place that meets the constraints, so a short move is
      // enough.
      HXL3_geometry moving(kind::point, HXL3_geometry_data({at.point + 1e-4 * random.direction(), {}}));
      HXL3_fixed_constraint_list list = at.known.constraints_of(moving);
      if (list.measure() < 0.05) continue;
      const HXL3_freedom_status chosen = list.freedom_status();
      EXPECT_EQ(at.known.constraints_of(moving, &chosen).solve(), HXL3_closed_form::placed);
      // The exact place can't be predicted while some freedom is left, so the position is checked
      // only loosely, at a thousand times the disturbance. The next check is the strict one.
      EXPECT_LT(distance(moving.position(), at.point), 0.1);
      EXPECT_LT(at.error(moving.position()), 1e-8);
    }
}

TEST(point, stays_where_it_is_when_its_constraints_cannot_be_met) {
  current_system system;
  known_geometry known;
  known.add(kind::point, {{0, 0, 0}, {}}, 0, HXL3_DISTANCE, 3);
  // Spheres of radius 3 reach 6 together, but their centres are 10 apart, so no point lies on
  // both.
  known.add(kind::point, {{10, 0, 0}, {}}, 0, HXL3_DISTANCE, 3);
  HXL3_geometry moving(kind::point, HXL3_geometry_data({{5, 1, 0}, {}}));
  EXPECT_EQ(known.constraints_of(moving).solve(), HXL3_closed_form::failed);
  // Compared without tolerance, since a failed solve must not have moved the point at all.
  EXPECT_EQ(distance(moving.position(), {5, 1, 0}), 0);
}

}  // namespace
