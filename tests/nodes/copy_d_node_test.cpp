#include "nodes/dimensions/copy_d_node.h"

#include <gtest/gtest.h>

#include "nodes/dimensions/common_plane.h"
#include "support/graph.h"

namespace {

TEST(copied_dimensions, ask_for_what_the_original_asks_for) {
  graph g;
  HXL3_d_node& original = g.dimension(HXL3_DISTANCE, g.point(), g.point({5, 0, 0}), 5);
  original.reset();
  auto& copy = *new HXL3_copy_d_node(g.point(), g.point({3, 0, 0}), original, g.lists.d_nodes);
  auto& second = *new HXL3_copy_d_node(g.point(), g.point({5, 0, 0}), copy, g.lists.d_nodes);
  EXPECT_EQ(second.source(), &original);
  for (HXL3_copy_d_node* d : {&copy, &second}) {
    d->reset();
    double value = 0.0;
    EXPECT_TRUE(d->required_value(value, false));
    EXPECT_EQ(value, 5);
    EXPECT_EQ(d->dof(), 1);
    EXPECT_TRUE(d->is_internal());
  }
  EXPECT_EQ(copy.check_satisfied(), HXL3_satisfaction::violated);
  EXPECT_EQ(second.check_satisfied(), HXL3_satisfaction::satisfied);
}

// A distance from the boundary of a sphere is longer from its centre, by the radius that the sphere has here.
TEST(copied_dimensions, take_in_the_radii_of_their_own_ends) {
  graph g;
  HXL3_g_node& ball = g.node(std::make_unique<HXL3_internal_sphere>(HXL3_sph_3d{{}, 2}));
  HXL3_g_node& point = g.point({7, 0, 0});
  auto& original = *new HXL3_d_node(HXL3_int_dim_tvb(HXL3_DISTANCE, 5), ball, point, g.lists.d_nodes);
  original.reset();

  auto& larger_ball = *new HXL3_g_node(&g.lists.unknown_g_nodes, *ball.geometry);
  larger_ball.geometry->move_radius_to(3);
  auto& copy = *new HXL3_copy_d_node(larger_ball, point, original, g.lists.d_nodes);
  double value = 0.0;
  EXPECT_TRUE(original.required_value(value, false));
  EXPECT_DOUBLE_EQ(value, 7);
  EXPECT_TRUE(copy.required_value(value, false));
  EXPECT_DOUBLE_EQ(value, 8);
}

// Two lines that have a distance are parallel if they lie in one plane. The copies needn't have it with them.
TEST(copied_dimensions, mean_for_their_ends_what_the_original_means) {
  graph g;
  HXL3_g_node &a = g.line(), &b = g.line(), &plane = g.plane();
  HXL3_d_node& original = g.dimension(HXL3_DISTANCE, a, b, 1);
  auto& copy = *new HXL3_copy_d_node(g.line(), g.line(), original, g.lists.d_nodes);
  EXPECT_FALSE(copy.implies_parallel());
  for (HXL3_g_node* line : {&a, &b}) g.dimension(HXL3_COINCIDENT, *line, plane);
  HXL3_common_planes().note(original);
  EXPECT_TRUE(copy.implies_parallel());
}

}  // namespace
