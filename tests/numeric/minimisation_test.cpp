/*
 * Draws a point of a linkage towards a goal and checks that it comes as near as the bars and
 * joints allow. A linkage is built with its constraints holding. Then draw takes the movable
 * bodies as unknowns, adds rows for the dimensions and one for the goal, descends, minimises and
 * commits, so that a further call starts where the last one ended. The last test stands apart: it
 * compares the greatest error of the rows with the verdict of the dimension itself.
 */
#include "numeric/minimisation.h"

#include <gtest/gtest.h>

#include <numbers>

#include "nodes/dimensions/d_node.h"
#include "numeric/levenberg_marquardt.h"
#include "numeric/row_assembly.h"
#include "numeric/rows/goal_rows.h"
#include "numeric/subdiagram.h"
#include "support/formula_geometry.h"
#include "support/graph.h"
#include "support/random_values.h"
#include "values/help_point.h"

namespace {

// A linkage with a goal for one of its points.
class linkage : public graph {
 public:
  HXL3_g_node& hook(const HXL3_vec_3d& at) {
    HXL3_g_node& made = point(at);
    made.toggle_fixed();
    return made;
  }
  // The length is measured now, so both points must be in place before.
  HXL3_d_node& bar(HXL3_g_node& a, HXL3_g_node& b) {
    return dimension(HXL3_DISTANCE, a, b, distance(a.geometry->position(), b.geometry->position()));
  }
  // A chain of bars between these points; the first point is fixed.
  std::vector<HXL3_g_node*> arm(const std::vector<HXL3_vec_3d>& places) {
    std::vector<HXL3_g_node*> joints{&hook(places[0])};
    for (std::size_t i = 1; i < places.size(); ++i) {
      joints.push_back(&point(places[i]));
      bar(*joints[i - 1], *joints[i]);
    }
    return joints;
  }

  // Takes a point as near to the goal as the bodies allow that may move.
  void draw(HXL3_g_node& end, const HXL3_vec_3d& to, const std::vector<HXL3_g_node*>& bodies) {
    HXL3_subdiagram system(10.0);
    for (HXL3_g_node* body : bodies) system.add_unknown(*body);
    std::vector<HXL3_v_node*> constraints;
    for (HXL3_d_node& d : lists.d_nodes) constraints.push_back(&d);
    HXL3_build_rows(system, constraints);
    system.add_row<HXL3_point_goal_row>(end, end.geometry->position(), to);
    HXL3_normal_equations normal(system);
    // A failure here leaves draw before the commit, but the test that called it goes on.
    ASSERT_EQ(HXL3_descend(system, normal), HXL3_termination::solved);
    HXL3_minimise(system);
    system.commit();
    for (const HXL3_d_node& d : lists.d_nodes) EXPECT_TRUE(d.is_satisfied());
  }
  void draw(const std::vector<HXL3_g_node*>& arm, const HXL3_vec_3d& to) {
    // The first joint is hooked and therefore no unknown.
    draw(*arm.back(), to, {arm.begin() + 1, arm.end()});
  }
};

double apart(const HXL3_g_node& a, const HXL3_vec_3d& place) {
  return distance(a.geometry->position(), place);
}

// It reaches as far as all bars together, and as near as the longest bar less the others. Out of reach, the
// minimum is flat.
TEST(minimisation, takes_an_arm_as_far_as_its_bars_allow) {
  random_values random;
  for (int round = 0; round < 100; ++round) {
    SCOPED_TRACE(round);
    // There are 2 to 11 places, which makes 1 to 10 bars.
    std::vector<HXL3_vec_3d> places(2 + round % 10);
    for (HXL3_vec_3d& place : places) place = random.point();
    linkage g;
    const std::vector<HXL3_g_node*> joints = g.arm(places);
    double reach = 0.0, longest = 0.0;
    for (std::size_t i = 1; i < places.size(); ++i) {
      reach += distance(places[i - 1], places[i]);
      longest = std::max(longest, distance(places[i - 1], places[i]));
    }
    const HXL3_vec_3d place = places[0] + random.number(0, 2) * reach * random.direction();
    const double way = apart(*joints[0], place);
    g.draw(joints, place);
    // Bars of 5, 1 and 1 reach from 3 to 7. A goal 9 away is missed by 9 - 7 = 2, and one only 1
    // away by 2 * 5 - 7 - 1 = 2.
    const double left = std::max({0.0, way - reach, 2 * longest - reach - way});
    EXPECT_NEAR(apart(*joints.back(), place), left, left > 0 ? 1e-3 : 1e-8);
  }
}

// Also when the arm has been stretched.
TEST(minimisation, lets_an_arm_follow_a_hand_without_a_jump) {
  linkage g;
  const std::vector<HXL3_g_node*> joints = g.arm({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {1, 1, 1}});
  HXL3_vec_3d hand = joints.back()->geometry->position();
  constexpr int moves = 500;
  for (int i = 0; i < moves; ++i) {
    std::vector<HXL3_vec_3d> before;
    for (const HXL3_g_node* joint : joints) before.push_back(joint->geometry->position());
    // Seen from above, steps of 0.02 lead the hand round a circle of radius 1.6, beyond the reach
    // of 3 and back. A joint must stay within 0.2 of its last place, so an elbow that flips over
    // is noticed.
    const double step = 10.0 / moves, angle = 2 * std::numbers::pi * i / moves;
    hand += step * HXL3_vec_3d{std::cos(angle), std::sin(angle), std::sin(2 * angle)};
    g.draw(joints, hand);
    EXPECT_NEAR(apart(*joints.back(), hand), std::max(0.0, apart(*joints[0], hand) - 3), 1e-8);
    for (std::size_t k = 0; k < joints.size(); ++k) EXPECT_LT(apart(*joints[k], before[k]), 10 * step);
  }
}

// There, rounding is greater than the usual errors of constraints. A second minimisation changes nothing.
TEST(minimisation, reaches_as_far_off_the_origin) {
  constexpr double far = 1e6;
  linkage g;
  // Around 1e6 neighbouring doubles are 1.2e-10 apart, so the tolerance grows in proportion to the
  // distance.
  HXL3_current_globals().numeric_length_tolerance = 5 * HXL3_singular * far;
  const HXL3_vec_3d origin{far, far, far};
  const std::vector<HXL3_g_node*> joints =
      g.arm({origin, origin + HXL3_vec_3d{1, 0, 0}, origin + HXL3_vec_3d{1, 2, 0}});
  // The goal is sqrt(9 + 16 + 144) = 13 away and the bars reach 3, so 10 is left.
  const HXL3_vec_3d place = origin + HXL3_vec_3d{3, 4, 12};
  g.draw(joints, place);
  EXPECT_NEAR(apart(*joints.back(), place), 10, 1e-8);
  const HXL3_vec_3d elbow = joints[1]->geometry->position();
  g.draw(joints, place);
  EXPECT_LT(apart(*joints[1], elbow), 1e-6);
}

// In dead centre a crank can't turn, and its equations are singular. It still slides along its shaft.
TEST(minimisation, slides_a_crank_in_dead_centre) {
  linkage g;
  HXL3_g_node &pin = g.point({1, 0, 0}), &axis = g.line(), &shaft = g.line();
  HXL3_g_node& wall = g.plane({{1, 0, 0}, HXL3_dir_3d::x_axis()});
  shaft.toggle_fixed();
  wall.toggle_fixed();
  g.dimension(HXL3_COINCIDENT, axis, shaft);
  g.dimension(HXL3_PARALLEL, axis, shaft);
  // The pin is 1 from the shaft, and the wall at x = 1 only touches the circle on which it turns.
  // So y stays 0, and of the goal only the height of 5 can be reached.
  g.dimension(HXL3_COINCIDENT, pin, wall);
  g.draw(pin, {1, 3, 5}, {&g.rigid_set({&pin, &axis})});
  EXPECT_LT(apart(pin, {1, 0, 5}), 0.2);
}

TEST(minimisation, folds_a_straight_arm_that_is_pushed_in) {
  linkage g;
  const std::vector<HXL3_g_node*> joints = g.arm({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}});
  // Goal and bars lie on one line, so nothing tells the joints to which side they should give way.
  g.draw(joints, {2.5, 0, 0});
  EXPECT_NEAR(apart(*joints.back(), {2.5, 0, 0}), 0, 1e-8);
}

TEST(minimisation, turns_a_door_towards_a_place) {
  random_values random;
  for (int round = 0; round < 20; ++round) {
    const HXL3_ray_3d axis(random.point(), random.direction());
    linkage g;
    HXL3_g_node &handle = g.point(random.point()), &low = g.point(axis.point),
                &high = g.point(axis.point + 2 * axis.direction);
    // Two points held on the axis leave the body only its turn about it, so the handle stays on a
    // circle.
    g.dimension(HXL3_COINCIDENT, low, g.hook(low.geometry->position()));
    g.dimension(HXL3_COINCIDENT, high, g.hook(high.geometry->position()));
    // The circle is worked out before the draw, while the handle is where it started.
    const HXL3_vec_3d centre = axis.project(handle.geometry->position());
    const HXL3_cir_3d path(HXL3_ray_3d(centre, axis.direction), apart(handle, centre));

    const HXL3_vec_3d place = random.point();
    g.draw(handle, place, {&g.rigid_set({&handle, &low, &high})});
    HXL3_vec_3d nearest;
    ASSERT_TRUE(path.closest_point(nearest, place));
    EXPECT_LT(apart(handle, nearest), 1e-7);
  }
}

TEST(minimisation, stops_a_bead_at_the_end_of_its_wire) {
  random_values random;
  for (int round = 0; round < 20; ++round) {
    const double end = random.number(0, 1);
    linkage g;
    HXL3_g_node& wire = *new HXL3_g_node(
        &g.lists.unknown_g_nodes,
        std::make_unique<formula_curve>(circle_formula({0, 0, 0}, 2), HXL3_parameter_range{end, 2, false}));
    wire.toggle_fixed();
    HXL3_help_point start(*wire.geometry);
    // The range begins at 1 or below, so 1.5 lies on the wire whatever end is.
    start.set_parameter(1.5);
    HXL3_g_node &bead = g.point(start.point()), &pendant = g.point(start.point() + HXL3_vec_3d{0, 0, 1});
    new HXL3_d_node(HXL3_int_dim_tvhp(HXL3_COINCIDENT, 0, *bead.geometry, *wire.geometry, nullptr, &start),
                    bead, wire, g.lists.d_nodes);
    g.bar(bead, pendant);

    const HXL3_vec_3d place{3, -3, 1};
    g.draw(pendant, place, {&bead, &pendant});
    const HXL3_vec_3d last = wire.geometry->evaluate(end).point;
    EXPECT_LT(apart(bead, last), 1e-8);
    // With the bead at the end of the wire, the pendant points from there to the goal and is
    // nearer by its bar of 1.
    EXPECT_NEAR(apart(pendant, place), distance(last, place) - 1, 1e-8);
  }
}

// Solvers end by it, so it has to agree with the constraints, whatever the direction of the error.
TEST(greatest_error, is_that_of_the_constraint) {
  random_values random;
  for (const double off : {0.95, 1.05})
    for (int round = 0; round < 20; ++round) {
      graph g;
      const HXL3_vec_3d along = random.direction(), aside = unit(cross(along, random.direction()));
      // The two directions are perpendicular, so the line leans by off times the tolerance: 0.95
      // is just within it, 1.05 just beyond.
      const HXL3_dir_3d leaning = unit(along + off * HXL3_angular_resolution() * aside);
      HXL3_g_node &line = g.line({{}, unit(along)}), &other = g.line({{}, leaning});
      HXL3_g_node &point = g.point(), &next = g.point(off * HXL3_linear_resolution() * aside);
      for (HXL3_d_node* d :
           {&g.dimension(HXL3_PARALLEL, line, other), &g.dimension(HXL3_COINCIDENT, point, next)}) {
        HXL3_subdiagram system(1.0);
        system.add_unknown(*d->g_node_2());
        HXL3_v_node* const rows[] = {d};
        HXL3_build_rows(system, rows);
        ASSERT_TRUE(system.evaluate());
        // The error is counted in tolerances, so 1.0 is the limit at which both verdicts have to
        // change.
        EXPECT_EQ(HXL3_greatest_error(system) <= 1.0, off < 1.0) << d->dimension_type();
        EXPECT_EQ(d->is_satisfied(), off < 1.0) << d->dimension_type();
      }
    }
}

}  // namespace
