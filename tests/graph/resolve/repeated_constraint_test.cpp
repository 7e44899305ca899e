/*
 * Checks two ways in which a constraint can be superfluous: the geometry already stands as it
 * asks, or it repeats what is known between the parallel classes of its two ends. For the second,
 * make_parallel() puts two nodes into a new class and adds the constraint between them.
 */
#include "graph/resolve/repeated_constraint.h"

#include <gtest/gtest.h>

#include <numbers>

#include "nodes/relation_classes.h"
#include "support/graph.h"

namespace {

const HXL3_dir_3d x = HXL3_dir_3d::x_axis(), z = HXL3_dir_3d::z_axis();

TEST(repeated_constraint, is_satisfied_by_geometry_that_stands_as_it_asks) {
  graph g;
  HXL3_g_node &origin = g.point(), &point = g.point({3, 4, 0}), &along = g.line({{}, x}),
              &up = g.line({{}, z});
  // The point {3, 4, 0} is 5 away from the origin, so a distance of 5 holds and one of 6 does not.
  EXPECT_TRUE(HXL3_constraint_satisfied(origin, point, g.dimension(HXL3_DISTANCE, origin, point, 5)));
  EXPECT_FALSE(HXL3_constraint_satisfied(origin, point, g.dimension(HXL3_DISTANCE, origin, point, 6)));
  EXPECT_TRUE(HXL3_constraint_satisfied(origin, along, g.dimension(HXL3_COINCIDENT, origin, along)));
  EXPECT_TRUE(HXL3_constraint_satisfied(along, up, g.dimension(HXL3_PERPENDICULAR, along, up)));
  EXPECT_FALSE(HXL3_constraint_satisfied(along, up, g.dimension(HXL3_PARALLEL, along, up)));
  // The lines do stand at a right angle, yet the answer for an angle is no, unlike that for the
  // perpendicular above.
  EXPECT_FALSE(
      HXL3_constraint_satisfied(along, up, g.dimension(HXL3_ANGLE, along, up, std::numbers::pi / 2)));
}

void make_parallel(graph& g, HXL3_g_node& a, HXL3_g_node& b) {
  auto& related = *new HXL3_parallel_class(HXL3_current_globals().relations->parallel);
  for (HXL3_g_node* node : {&a, &b}) new HXL3_parallel_node(related, *node);
  g.dimension(HXL3_PARALLEL, a, b);
}

TEST(repeated_constraint, is_implied_by_another_between_parallel_geometry) {
  graph g;
  HXL3_g_node &a = g.line(), &also_a = g.line(), &b = g.line({{}, x}), &also_b = g.line({{}, x});
  make_parallel(g, a, also_a);
  make_parallel(g, b, also_b);
  HXL3_d_node& d = g.dimension(HXL3_PERPENDICULAR, a, b);
  EXPECT_EQ(HXL3_implied_through_group(d), HXL3_repetition::none);
  // Joins the other two members, and in the opposite order. It still says the same as d, because
  // each end is parallel to an end of d.
  g.dimension(HXL3_PERPENDICULAR, also_b, also_a);
  EXPECT_EQ(HXL3_implied_through_group(d), HXL3_repetition::of_constraint);
}

TEST(repeated_constraint, is_implied_by_fixed_geometry_that_holds_both_ends) {
  for (const HXL3_dir_3d& direction : {x, unit(HXL3_vec_3d(1, 0, 1))}) {
    graph g;
    HXL3_g_node &a = g.line(), &fixed_a = g.line(), &b = g.line({{}, x}), &fixed_b = g.line({{}, direction});
    make_parallel(g, a, fixed_a);
    make_parallel(g, b, fixed_b);
    HXL3_d_node& d = g.dimension(HXL3_PERPENDICULAR, a, b);
    for (HXL3_g_node* fixed : {&fixed_a, &fixed_b}) fixed->toggle_fixed();
    // No second perpendicular is needed here. With x the fixed lines are at right angles and imply
    // d; with (1, 0, 1) they stand at 45 degrees and do not.
    EXPECT_EQ(HXL3_implied_through_group(d),
              perpendicular(direction, z) ? HXL3_repetition::of_fixed_geometry : HXL3_repetition::none);
  }
}

}  // namespace
