/*
 * Places lines, and finally cylinders, in closed form among known geometry. For random cases a
 * line is drawn first, and the surroundings measure their angles and distances from it, so that
 * one solution is known; a line slightly off that is then solved for and compared with it. Tables
 * name the combinations of constraints, and the same loop runs through each of them many times.
 * Further tests cover constraints that can't be met, mirror images and a radius that is taken
 * over. Each test makes its current_system before any geometry.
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
constexpr HXL3_dir_3d x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};

// Known geometry around a line, and how it is held by that.
struct surroundings {
  // The normal is square to the line, as plane() needs it. The source of random numbers is kept by
  // reference and has to outlive this object.
  surroundings(const HXL3_ray_3d& l, random_values& r)
      : line(l), random(r), normal(common_normal(l.direction, r.direction())) {}

  // --- What directs it ---

  void angle_to(const HXL3_dir_3d& d) {
    // The arctangent of sine and cosine gives an angle from 0 to pi and stays exact for nearly
    // parallel directions, where an arccosine would lose digits.
    known.add(kind::line, {random.point(), d}, 0, HXL3_ANGLE,
              std::atan2(length(cross(line.direction, d)), dot(line.direction, d)));
  }
  void angle() { angle_to(random.direction()); }
  void parallel() {
    // The known line runs the opposite way, so the angle that belongs to it is pi and not 0.
    known.add(kind::line, {random.point(), -line.direction}, 0, HXL3_PARALLEL, 2 * right_angle);
  }

  // --- What it keeps a distance from ---

  void plane() {  // with what it takes to be parallel to it
    // A line only has a distance from a plane that it is parallel to. This first constraint, to a
    // separate plane with the same normal, makes it so; together they take one freedom of
    // direction and one of position.
    known.add(kind::plane, {random.point(), normal}, 0, HXL3_PERPENDICULAR, right_angle);
    plane_across(normal);
  }
  void plane_across(const HXL3_dir_3d& d) {
    const HXL3_vec_3d through = random.point();
    // The direction has to be square to the line. Only then is the distance of the line's point
    // that of the whole line.
    known.add(kind::plane, {through, d}, 0, HXL3_DISTANCE, std::abs(dot(line.point - through, d)));
  }
  void other_line(const HXL3_vec_3d& through, const HXL3_dir_3d& along) {
    const HXL3_ray_3d other(through, along);
    known.add(kind::line, other, 0, HXL3_DISTANCE, line.distance_to_line(other));
  }
  void other_line() { other_line(random.point(), random.direction()); }
  void met_line() {
    const HXL3_dir_3d along = random.direction();
    // The known line goes through a place on the measured one, but its own point is further along,
    // so that the meeting point can't simply be read from it.
    known.add(kind::line, {somewhere() + random.length() * along, along}, 0, HXL3_DISTANCE, 0);
  }
  void point(const HXL3_vec_3d& p) {
    known.add(kind::point, {p, {}}, 0, HXL3_DISTANCE, line.distance_to_point(p));
  }
  void point() { point(random.point()); }
  void met_point() { known.add(kind::point, {somewhere(), {}}, 0, HXL3_COINCIDENT, 0); }

  // How far another line is from meeting the worst of them.
  double error(const HXL3_ray_3d& other) {
    // The constraints are built anew for a geometry at that place and only measured, not solved.
    // Angles and lengths go into the same maximum.
    HXL3_geometry moving(kind::line, HXL3_geometry_data(other));
    const HXL3_fixed_constraint_list list = known.constraints_of(moving);
    double worst = 0;
    for (int i = 0; i < list.count(); ++i)
      worst = std::max(worst, std::abs(measure(list[i], other) - list[i].value));
    return worst;
  }
  // Computes from the ray alone what a constraint is about, by the same formulas that gave the
  // values when they were added. It doesn't rely on what the solver reports about itself.
  static double measure(const HXL3_fixed_constraint& to, const HXL3_ray_3d& l) {
    if (to.type_class() == HXL3_ANGLE_LIKE)
      return std::atan2(length(cross(l.direction, to.normal())), dot(l.direction, to.normal()));
    switch (to.fixed_kind()) {
      case kind::plane: return to.plane().distance_to_point(l.point);
      case kind::line: return l.distance_to_line(to.ray());
      default: return l.distance_to_point(to.point());
    }
  }

  // To either side in turn.
  HXL3_vec_3d somewhere() {
    // The side is flipped before it is used, so the first place lies against the line's direction
    // and the second along it. Two points that the line has to go through are thereby kept apart,
    // as they have to give its direction.
    side = -side;
    return line.point + side * random.length() * line.direction;
  }

  HXL3_ray_3d line;
  random_values& random;
  HXL3_dir_3d normal;
  int side = 1;
  known_geometry known;
};

// One named way to surround a line. The lambdas capture nothing, so they convert to plain function
// pointers and the tables can be constants.
struct placing {
  const char* name;
  void (*surround)(surroundings& at);
};

// A line has four freedoms, two of direction and two of position, and each entry takes all four.
// An angle, a distance from a point or one from a line takes one; being parallel, a point on it,
// or plane() takes two. So an angle, a point on it and a line make 1 + 2 + 1 = 4.
constexpr placing well_defined[] = {
    {"two angles and two planes",
     [](surroundings& at) {
       // The second plane is parallel to the line too, but square to the first, so that the two
       // distances fix its position in independent directions. The comma operators keep the calls,
       // and so the random numbers, in this order.
       at.plane(), at.angle(), at.plane_across(unit(cross(at.line.direction, at.normal)));
     }},
    {"two angles, a plane and a line", [](surroundings& at) { at.plane(), at.angle(), at.other_line(); }},
    {"two angles, a plane and a point", [](surroundings& at) { at.plane(), at.angle(), at.point(); }},
    {"two angles and two lines",
     [](surroundings& at) { at.angle(), at.angle(), at.other_line(), at.other_line(); }},
    {"two angles, a line and a point",
     [](surroundings& at) { at.angle(), at.angle(), at.other_line(), at.point(); }},
    {"two angles and two points", [](surroundings& at) { at.angle(), at.angle(), at.point(), at.point(); }},
    {"two angles and a point on it", [](surroundings& at) { at.angle(), at.angle(), at.met_point(); }},

    {"parallel, and two lines", [](surroundings& at) { at.parallel(), at.other_line(), at.other_line(); }},
    {"parallel, and two parallel lines",
     [](surroundings& at) {
       // The known lines run along the solution itself, so each distance is one between parallel
       // lines.
       at.parallel();
       for (int i = 0; i < 2; ++i) at.other_line(at.random.point(), at.line.direction);
     }},
    {"parallel, and two points", [](surroundings& at) { at.parallel(), at.point(), at.point(); }},

    {"two points on it", [](surroundings& at) { at.met_point(), at.met_point(); }},
    {"an angle, a point on it and a line",
     [](surroundings& at) { at.angle(), at.met_point(), at.other_line(); }},
    {"an angle, a point on it and another", [](surroundings& at) { at.angle(), at.met_point(), at.point(); }},
    {"a point on it and two lines",
     [](surroundings& at) { at.met_point(), at.other_line(), at.other_line(); }},

    {"in a plane, at distances from two points",
     [](surroundings& at) { at.plane(), at.point(), at.point(); }},
    {"in a plane, meeting a line beside a point",
     [](surroundings& at) { at.plane(), at.met_line(), at.point(); }},
    {"in a plane, meeting two lines", [](surroundings& at) { at.plane(), at.met_line(), at.met_line(); }},
    {"in a plane, meeting a line beside another",
     [](surroundings& at) { at.plane(), at.met_line(), at.other_line(); }},
    {"in a plane, beside a point and a line square to it",
     [](surroundings& at) { at.plane(), at.other_line(at.random.point(), at.normal), at.point(); }},

    {"an angle and three lines, two of them parallel",
     [](surroundings& at) {
       // One of the two parallel lines is reversed, which must make no difference to its distance.
       const HXL3_dir_3d along = at.random.direction();
       at.angle(), at.other_line(), at.other_line(at.random.point(), along),
           at.other_line(at.random.point(), -along);
     }},
    {"an angle, two parallel lines and a point",
     [](surroundings& at) {
       const HXL3_dir_3d along = at.random.direction();
       at.angle(), at.other_line(at.random.point(), along), at.other_line(at.random.point(), along),
           at.point();
     }},
    {"at an angle to a line that it passes beside one of its points, meeting another",
     [](surroundings& at) {
       const HXL3_dir_3d along = at.random.direction();
       const HXL3_vec_3d through = at.random.point();
       // The angle is to the same direction as the line that is passed, and the point lies on that
       // line. The line's distances from both thus depend on each other, which makes this a case
       // of its own.
       at.angle_to(along), at.other_line(through, along), at.met_line(),
           at.point(through + at.random.length() * along);
     }},
    {"at an angle to a line that it meets beside one of its points, and beside another",
     [](surroundings& at) {
       const HXL3_dir_3d along = at.random.direction();
       // This place is on the solution, so the distance measured from the known line through it is
       // 0.
       const HXL3_vec_3d through = at.somewhere();
       at.angle_to(along), at.other_line(through, along), at.other_line(),
           at.point(through + at.random.length() * along);
     }},
};

TEST(line, returns_to_where_it_was_measured) {
  for (const frame& in : frames) {
    // Both numbers grow with the models, so that a small or large one is judged as strictly for
    // its size as the one at the origin.
    current_system system(1e-8 * in.scale, 1000 * in.scale);
    random_values random(in.scale, in.shift);
    for (const placing& each : well_defined)
      for (int round = 0; round < 1000; ++round) {
        SCOPED_TRACE(std::string(each.name) + " " + in.name + ", round " + std::to_string(round));
        const HXL3_ray_3d solution(random.point(), random.direction());
        surroundings at(solution, random);
        each.surround(at);

        const HXL3_transform_3d off = HXL3_transform_3d::align(
            solution.point, solution.direction, solution.point + 1e-5 * in.scale * random.direction(),
            unit(solution.direction + 1e-6 * random.direction()));
        HXL3_geometry moving(kind::line, HXL3_geometry_data(solution));
        moving.apply_current(off);
        HXL3_fixed_constraint_list first = at.known.constraints_of(moving);
        const double measure = first.measure();
        EXPECT_GE(measure, 0.0);
        if (measure < 0.01) continue;  // its solutions nearly coincide
        // The status is taken while the line is still next to its solution. It is what tells the
        // second list, which starts from elsewhere, which of several solutions is meant.
        const HXL3_freedom_status chosen = first.freedom_status();
        EXPECT_GE(chosen.code, 0);

        // The known geometry moves far away, and the line is still where it was.
        const HXL3_transform_3d motion = random.motion();
        at.known.move(motion);
        // The line hasn't moved along, so the solution nearest to it may well be another one now.
        // Only the status can lead to the right one.
        EXPECT_EQ(at.known.constraints_of(moving, &chosen).solve(), HXL3_closed_form::placed);
        const HXL3_ray_3d expected(motion.apply_to_point(solution.point),
                                   motion.apply_to_direction(solution.direction));
        // The position is compared with the expected line and not with its point, since sliding
        // along itself doesn't change a line. The direction has to agree in its sense as well.
        EXPECT_LT(expected.distance_to_point(moving.position()), 1e-6 * in.scale);
        EXPECT_LT(distance(expected.direction, moving.direction()), 1e-6);
      }
  }
}

// Where some constraints say the same, it may not be placed; but if it is, they all hold.
TEST(line, in_special_positions_is_placed_or_says_that_it_cannot_be) {
  current_system system;
  random_values random = random_values::special();
  int placed = 0, all = 0;
  for (const placing& each : well_defined)
    for (int round = 0; round < 1000; ++round) {
      SCOPED_TRACE(std::string(each.name) + ", round " + std::to_string(round));
      const HXL3_ray_3d solution(random.point(), random.direction());
      surroundings at(solution, random);
      each.surround(at);
      // It starts near a solution, and no status is passed on, so the list has to choose by
      // itself.
      HXL3_geometry moving(kind::line,
                           HXL3_geometry_data({solution.point + 1e-5 * random.direction(),
                                               unit(solution.direction + 1e-5 * random.direction())}));
      const bool is_placed = at.known.constraints_of(moving).solve() == HXL3_closed_form::placed;
      // A refusal is accepted here. A result that claims to be placed has to satisfy every
      // constraint, though it needn't be the line that was measured.
      EXPECT_TRUE(!is_placed || at.error(HXL3_ray_3d(moving)) < 1e-7);
      placed += is_placed, ++all;
    }
  // Without this, a solver that refuses everything would pass.
  EXPECT_GT(placed, 0.95 * all);
}

// Constraints that leave it some freedom move it no farther than they must.
constexpr placing under_defined[] = {
    {"an angle", [](surroundings& at) { at.angle(); }},
    {"two angles", [](surroundings& at) { at.angle(), at.angle(); }},
    {"a plane", [](surroundings& at) { at.plane(); }},
    {"a line", [](surroundings& at) { at.other_line(); }},
    {"a point", [](surroundings& at) { at.point(); }},
    {"a point on it", [](surroundings& at) { at.met_point(); }},
    {"an angle and a line", [](surroundings& at) { at.angle(), at.other_line(); }},
    {"an angle and a point", [](surroundings& at) { at.angle(), at.point(); }},
    {"two angles and a line", [](surroundings& at) { at.angle(), at.angle(), at.other_line(); }},
    {"two angles and a point", [](surroundings& at) { at.angle(), at.angle(), at.point(); }},
    {"two lines", [](surroundings& at) { at.other_line(), at.other_line(); }},
    {"a line and a point", [](surroundings& at) { at.other_line(), at.point(); }},
    {"two points", [](surroundings& at) { at.point(), at.point(); }},
    {"a point on it and a line", [](surroundings& at) { at.met_point(), at.other_line(); }},
    {"a point on it and another", [](surroundings& at) { at.met_point(), at.point(); }},
    {"two parallel lines",
     [](surroundings& at) {
       // Two parallel known lines, one of them reversed, say nothing about the direction in which
       // the line crosses them.
       const HXL3_dir_3d along = at.random.direction();
       at.other_line(at.random.point(), along), at.other_line(at.random.point(), -along);
     }},
    {"two parallel lines and a point",
     [](surroundings& at) {
       const HXL3_dir_3d along = at.random.direction();
       at.other_line(at.random.point(), along), at.other_line(at.random.point(), along), at.point();
     }},
    {"a plane and a line", [](surroundings& at) { at.plane(), at.other_line(); }},
    {"a plane and a point", [](surroundings& at) { at.plane(), at.point(); }},
    {"an angle and two lines", [](surroundings& at) { at.angle(), at.other_line(), at.other_line(); }},
    {"an angle, a line and a point", [](surroundings& at) { at.angle(), at.other_line(), at.point(); }},
    {"an angle and two points", [](surroundings& at) { at.angle(), at.point(), at.point(); }},
    {"two lines that it meets, and another",
     [](surroundings& at) { at.met_line(), at.met_line(), at.other_line(); }},
};

TEST(line, keeps_the_place_that_its_constraints_leave_it) {
  current_system system;
  random_values random;
  // These entries take at most three of the line's four freedoms, so there is a whole range of
  // solutions and it matters which one is chosen.
  for (const placing& each : under_defined)
    for (int round = 0; round < 1000; ++round) {
      SCOPED_TRACE(std::string(each.name) + ", round " + std::to_string(round));
      const HXL3_ray_3d solution(random.point(), random.direction());
      surroundings at(solution, random);
      each.surround(at);
      HXL3_geometry moving(kind::line,
                           HXL3_geometry_data({solution.point + 1e-4 * random.direction(),
                                               unit(solution.direction + 1e-5 * random.direction())}));
      HXL3_fixed_constraint_list list = at.known.constraints_of(moving);
      // Close to a degenerate arrangement a tiny correction can need a large motion, which the
      // limits below don't allow for.
      if (list.measure() < 0.05) continue;
      const HXL3_freedom_status chosen = list.freedom_status();
      EXPECT_EQ(at.known.constraints_of(moving, &chosen).solve(), HXL3_closed_form::placed);
      // The limits are a thousand times the initial error, 0.1 against 1e-4 and 0.01 against 1e-5.
      // They leave room for the correction, but not for a jump to another solution.
      EXPECT_LT(solution.distance_to_point(moving.position()), 0.1);
      EXPECT_LT(distance(solution.direction, moving.direction()), 0.01);
      EXPECT_LT(at.error(HXL3_ray_3d(moving)), 1e-8);
    }
}

TEST(line, stays_where_it_is_when_its_constraints_cannot_be_met) {
  current_system system;
  const HXL3_ray_3d start({1, 2, 3}, z);
  // Each case has the result that solve() should give. Where that is a failure, the kinds of
  // constraints can be solved together, and only their values contradict each other.
  const struct {
    const char* name;
    void (*add)(known_geometry& known);
    HXL3_closed_form result;
  } cases[] = {
      {"too different distances from two points",
       [](known_geometry& known) {
         // The points are 5 apart. A line at a distance of 1 from the first is at most 1 + 5 = 6
         // from the second, so 7 is out of reach.
         known.add(kind::point, {{0, 0, 0}, x}, 0, HXL3_DISTANCE, 1);
         known.add(kind::point, {{5, 0, 0}, x}, 0, HXL3_DISTANCE, 7);
       },
       HXL3_closed_form::failed},
      {"too far from a point on a line that it meets",
       [](known_geometry& known) {
         // The line goes through the origin, which is 5 from the known line. It can't be farther
         // from that than its own point is, so 6 is impossible.
         known.add(kind::point, {{0, 0, 0}, x}, 0, HXL3_COINCIDENT, 0);
         known.add(kind::line, {{0, 5, 0}, x}, 0, HXL3_DISTANCE, 6);
       },
       HXL3_closed_form::failed},
      {"small angles to perpendicular directions",
       [](known_geometry& known) {
         // For a unit vector, the squared cosines of its angles to x and y add up to at most 1.
         // Here they would be 0.77 + 0.77 = 1.54.
         known.add(kind::line, {{0, 0, 0}, x}, 0, HXL3_ANGLE, 0.5);
         known.add(kind::line, {{0, 0, 0}, y}, 0, HXL3_ANGLE, 0.5);
       },
       HXL3_closed_form::failed},
      {"too far between parallel lines",
       [](known_geometry& known) {
         // The known lines are 9 apart, and a line that is 1 from both would need them to be at
         // most 2 apart.
         known.add(kind::line, {{0, 0, 0}, x}, 0, HXL3_PARALLEL, 0);
         known.add(kind::line, {{0, 0, 0}, x}, 0, HXL3_DISTANCE, 1);
         known.add(kind::line, {{0, 9, 0}, x}, 0, HXL3_DISTANCE, 1);
       },
       HXL3_closed_form::failed},
      {"three points",
       [](known_geometry& known) {
         // Distances from three points take only three freedoms, but this combination has no
         // closed form. It is reported as a matter for iteration, which is different from a
         // failure.
         for (const HXL3_vec_3d& p : {HXL3_vec_3d{0, 0, 0}, HXL3_vec_3d{5, 0, 0}, HXL3_vec_3d{0, 5, 9}})
           known.add(kind::point, {p, x}, 0, HXL3_DISTANCE, 1);
       },
       HXL3_closed_form::needs_iteration},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    known_geometry known;
    c.add(known);
    HXL3_geometry moving(kind::line, HXL3_geometry_data(start));
    HXL3_fixed_constraint_list list = known.constraints_of(moving);
    // The measure already tells whether there is a closed form. It doesn't tell whether the values
    // can be met, so the failing cases count as placeable too.
    EXPECT_EQ(HXL3_measure_is_placeable(list.measure()), c.result == HXL3_closed_form::failed);
    EXPECT_EQ(list.freedom_status().code == HXL3_NO_CLOSED_FORM, c.result != HXL3_closed_form::failed);
    EXPECT_EQ(list.solve(), c.result);
    // Compared with exactly 0: a line that can't be placed mustn't be touched, not even by
    // rounding.
    EXPECT_EQ(distance(moving.position(), start.point) + distance(moving.direction(), start.direction), 0);
  }

  // A line that crosses a plane can still be directed.
  known_geometry known;
  // Being parallel to x, the line runs along the plane's normal and crosses it, so it can't be 1
  // away from it everywhere. Unlike in the cases above the line does change: it is turned from z
  // to x although the result is a contradiction.
  known.add(kind::line, {{0, 0, 0}, x}, 0, HXL3_PARALLEL, 0);
  known.add(kind::plane, {{0, 0, 0}, x}, 0, HXL3_DISTANCE, 1);
  HXL3_geometry moving(kind::line, HXL3_geometry_data(start));
  EXPECT_EQ(known.constraints_of(moving).solve(), HXL3_closed_form::contradiction);
  EXPECT_LT(distance(moving.direction(), x), 1e-12);
}

TEST(line, is_a_mirror_image) {
  current_system system;
  random_values random;
  HXL3_geometry mirror(kind::plane, HXL3_geometry_data({random.point(), random.direction()}));
  // The sense is the constraint's value: with 1 the line runs like the partner's image, with -1
  // against it.
  for (const double sense : {1.0, -1.0}) {
    HXL3_geometry partner(kind::line, HXL3_geometry_data({random.point(), random.direction()})),
        moving(kind::line, HXL3_geometry_data({random.point(), random.direction()}));
    HXL3_fixed_constraint constraint(moving, partner, HXL3_STAR_ARM, sense);
    constraint.third_geometry = &mirror;
    constraint.alignment = {1, 1, HXL3_alignment_code::meaning::symmetric};
    HXL3_fixed_constraint_list list(moving, false);
    list.add(constraint);
    EXPECT_EQ(list.solve(), HXL3_closed_form::placed);
    // This holds for both senses, so the direction is compared with the reflected one separately.
    EXPECT_TRUE(HXL3_ray_3d(moving).is_mirror_image(partner, HXL3_pla_3d(mirror)));
    const HXL3_dir_3d image = reflect(partner.direction(), HXL3_pla_3d(mirror));
    EXPECT_NEAR(dot(moving.direction(), image), sense, 1e-12);
  }
}

TEST(cylinder, is_placed_by_its_axis_and_takes_over_a_radius) {
  current_system system;
  HXL3_geometry known(kind::cylinder, HXL3_geometry_data({{0, 0, 0}, {0, 0, 1}}, 3)),
      point(kind::point, HXL3_geometry_data({{0, 5, 0}, {}}));
  HXL3_geometry moving(kind::cylinder, HXL3_geometry_data({{1, 0, 0}, {0, 0.6, 0.8}}, 2));
  HXL3_fixed_constraint_list list(moving, true);
  list.add({moving, known, HXL3_PARALLEL});
  // The value is the distance of the axis from the point. As it equals the moving cylinder's
  // radius of 2, the point ends up on its surface.
  list.add({moving, point, HXL3_COINCIDENT, 2});  // on the cylinder
  EXPECT_EQ(list.solve(), HXL3_closed_form::placed);
  EXPECT_NEAR(HXL3_ray_3d(moving).distance_to_point(point.position()), 2, 1e-12);
  // Being parallel to a cylinder of radius 3 is about the axis alone and must leave the radius as
  // it is.
  EXPECT_EQ(moving.radius(), 2);

  HXL3_fixed_constraint_list onto(moving, true);
  onto.add({moving, known, HXL3_PARALLEL});
  // To coincide with a cylinder means to have its axis and its radius. The moving one goes from 2
  // to 3, starting from where the first list left it.
  onto.add({moving, known, HXL3_COINCIDENT});
  EXPECT_EQ(onto.solve(), HXL3_closed_form::placed);
  EXPECT_TRUE(HXL3_ray_3d(moving).coincides(HXL3_ray_3d(known)));
  EXPECT_EQ(moving.radius(), 3);
}

}  // namespace
