/*
 * Checks how a symmetry between two elements and a mirror plane is represented and used up. The
 * dimension itself is set aside, and a star with an arm to each of the three geometries stands in
 * for it. Rotations and translations can be dropped from the star separately, and solving or
 * destroying one arm affects the whole star. The remaining tests look at what is still checked
 * after such a drop, and at the equal radius group that comes with circles.
 */
#include <gtest/gtest.h>

#include "nodes/dimensions/symmetric_d_node.h"
#include "nodes/quantities/equal_radius.h"
#include "support/graph.h"

namespace {

const HXL3_pla_3d mirror_x{{}, HXL3_dir_3d::x_axis()};

class symmetries : public testing::Test, protected graph {
 protected:
  HXL3_symmetric_d_node& symmetry(HXL3_g_node& a, HXL3_g_node& b, HXL3_g_node& mirror) {
    auto* d = new HXL3_symmetric_d_node(HXL3_int_dim_tv(HXL3_SYMMETRIC), a, b, mirror, lists.d_nodes);
    // The tests read the star right after this, so the node is reset and entered into the graph
    // before it is returned.
    d->reset();
    d->enter_graph();
    return *d;
  }
  HXL3_g_node& line_along(const HXL3_vec_3d& direction, const HXL3_vec_3d& from = {}) {
    return line({from, unit(direction)});
  }
  // The circle has its axis along x, so one at -1 and one at 1 are mirror images at the plane x =
  // 0 if their radii agree.
  HXL3_g_node& fixed_circle(double x, double radius) {
    HXL3_g_node& g = circle({HXL3_ray_3d{{x, 0, 0}, HXL3_dir_3d::x_axis()}, radius});
    g.raw_level = HXL3_level::fixed;
    return g;
  }
};

TEST_F(symmetries, hang_in_the_graph_as_a_star_of_three_arms) {
  HXL3_g_node &a = point({-1, 0, 0}), &b = point({1, 0, 0}), &mirror = plane(mirror_x);
  HXL3_symmetric_d_node& d = symmetry(a, b, mirror);
  const HXL3_symmetry_star* star = d.star;
  ASSERT_TRUE(star);
  EXPECT_TRUE(d.is_set_aside());
  EXPECT_TRUE(d.is_solved());
  EXPECT_EQ(star->h_count, 3);
  for (const HXL3_g_node* g : {&a, &b, &mirror}) EXPECT_EQ(g->h_count, 1);
  EXPECT_EQ(star->other_arm_g_node(&a), &b);
  EXPECT_EQ(star->other_arm_g_node(&b), &a);
  // The mirror has no partner: only the two elements are each other's image.
  EXPECT_EQ(star->other_arm_g_node(&mirror), nullptr);

  // One arm can't go alone. Its end takes the star along, clears the dimension's pointer to it and
  // unhooks all three geometries.
  star->plane_arm->destroy();
  EXPECT_EQ(d.star, nullptr);
  for (const HXL3_g_node* g : {&a, &b, &mirror}) EXPECT_EQ(g->h_count, 0);
}

TEST_F(symmetries, can_be_taken_up_in_parts) {
  // The counts are what symmetry settles for each type. A line has 2 rotations and 2 translations,
  // as sliding along itself changes nothing; a plane has 2 and 1, and a point has no direction at
  // all.
  struct {
    HXL3_g_node &a, &b;
    int rotations, translations;
  } const cases[] = {
      {point(), point(), 0, 3}, {line(), line(), 2, 2}, {circle(), circle(), 2, 3}, {plane(), plane(), 2, 1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(static_cast<int>(c.a.type));
    HXL3_symmetry_star& star = *symmetry(c.a, c.b, plane(mirror_x)).star;
    for (HXL3_star_d_node* arm : {star.arm_1, star.arm_2, star.plane_arm}) {
      EXPECT_EQ(arm->direction_dof(), c.rotations);
      EXPECT_EQ(arm->position_dof(), c.translations);
    }
    // What is left of each pair are its rotations. For points that is nothing, so their arms are
    // set aside at once, before drop_rotations is called.
    star.drop_translations();
    EXPECT_EQ(star.arm_2->dof(), c.rotations);
    EXPECT_EQ(star.all_arms_set_aside(), c.rotations == 0);
    // Dropping the translations a second time must not take away more.
    star.drop_translations();
    EXPECT_EQ(star.arm_2->dof(), c.rotations);
    star.drop_rotations();
    EXPECT_EQ(star.arm_2->dof(), 0);
    EXPECT_TRUE(star.all_arms_set_aside());
    EXPECT_EQ(star.h_count, 0);
  }
}

TEST_F(symmetries, of_points_have_no_rotation_to_drop) {
  HXL3_symmetry_star& star = *symmetry(point(), point(), plane(mirror_x)).star;
  star.drop_rotations();
  // The three translations of the points are still there.
  EXPECT_EQ(star.pair_total(), 3);
}

TEST_F(symmetries, are_used_up_by_the_first_geometry_that_is_resolved_with_them) {
  HXL3_g_node &a = point(), &b = point(), &mirror = plane(mirror_x);
  HXL3_symmetry_star& star = *symmetry(a, b, mirror).star;
  star.arm_1->note_solved();
  for (const HXL3_g_node* g : {&a, &b, &mirror}) EXPECT_EQ(g->h_count, 0);
  for (const HXL3_star_d_node* arm : {star.arm_1, star.arm_2, star.plane_arm}) EXPECT_TRUE(arm->is_solved());

  // The arms are brought into a state where one is unsolved though no h node is open. Solving
  // another arm then has nothing to pass on, and must not mark the first as solved.
  star.arm_1->mark_unsolved();
  star.arm_1->h_nodes_to_used();
  star.arm_2->h_nodes_to_used();
  star.plane_arm->h_nodes_to_used();
  star.arm_2->note_solved();  // nothing is left to be used
  EXPECT_FALSE(star.arm_1->is_solved());
  EXPECT_EQ(star.mark_resolved(false), HXL3_resolvability::now);
}

TEST_F(symmetries, are_checked_as_far_as_they_are_not_taken_up) {
  HXL3_symmetric_d_node& d =
      symmetry(line_along({1, 2, 0}), line_along({-1, 2, 0}, {5, 0, 0}), plane(mirror_x));
  // The directions (1, 2, 0) and (-1, 2, 0) are mirror images, but the image of the first line
  // runs through the origin and the second line through x = 5. So only the position is wrong, and
  // without translations the rest is satisfied.
  EXPECT_EQ(d.check_satisfied(), HXL3_satisfaction::violated);
  EXPECT_FALSE(d.is_met_as_given());
  d.star->drop_translations();
  EXPECT_EQ(d.check_satisfied(), HXL3_satisfaction::satisfied);

  // Here both lines have the same direction, whose image would be (-1, 2, 0). Dropping the
  // translations doesn't help, since the directions are still compared.
  HXL3_symmetric_d_node& turned = symmetry(line_along({1, 2, 0}), line_along({1, 2, 0}), plane(mirror_x));
  turned.star->drop_translations();
  EXPECT_EQ(turned.check_satisfied(), HXL3_satisfaction::violated);
}

TEST_F(symmetries, need_equal_radii) {
  // The second radius differs by 0.5e-8, which still counts as equal, and the third by 1, which
  // doesn't.
  HXL3_g_node &a = fixed_circle(-1, 5), &same = fixed_circle(1, 5 + 0.5e-8), &larger = fixed_circle(1, 6);
  HXL3_g_node& mirror = plane(mirror_x);
  symmetry(a, same, mirror);
  ASSERT_TRUE(HXL3_equal_radius::group_of(a));
  EXPECT_EQ(HXL3_equal_radius::group_of(a), HXL3_equal_radius::group_of(same));

  symmetry(a, larger, mirror);
  EXPECT_FALSE(HXL3_equal_radius::group_of(larger));
}

TEST_F(symmetries, end_the_star_with_an_element_or_the_plane) {
  for (int end : {0, 1, 2}) {
    HXL3_g_node* ends[] = {&point(), &point(), &plane(mirror_x)};
    symmetry(*ends[0], *ends[1], *ends[2]);
    ends[end]->destroy();
    EXPECT_TRUE(lists.d_nodes.is_empty());
    EXPECT_EQ(lists.unknown_g_nodes.count(), 2);
    // The two survivors are removed, so that the count in the next round starts from an empty list
    // again.
    lists.unknown_g_nodes.destroy_nodes();
  }
}

}  // namespace
