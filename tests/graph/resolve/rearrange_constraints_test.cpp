/*
 * Checks which constraint takes over when a node between two others is taken out of the graph. The
 * fixture gives each node classes of its own, a test ties two nodes to a shared one, and made_by()
 * runs the rearrangement and looks for a constraint between the two.
 */
#include "graph/resolve/rearrange_constraints.h"

#include <gtest/gtest.h>

#include "nodes/relation_classes.h"
#include "support/graph.h"

namespace {

const HXL3_dir_3d x = HXL3_dir_3d::x_axis(), y = HXL3_dir_3d::y_axis();

class rearrangement : public testing::Test, protected graph {
 protected:
  HXL3_g_node& in_classes(HXL3_g_node& node) {
    HXL3_relation_registries& relations = *HXL3_current_globals().relations;
    new HXL3_parallel_node(*new HXL3_parallel_class(relations.parallel), node);
    new HXL3_same_centre_node(*new HXL3_same_centre_class(relations.same_centre), node);
    return node;
  }

  // The constraint that is made between the two when the node is taken out of the graph.
  HXL3_d_node* made_by(HXL3_g_node& node, HXL3_g_node& a, HXL3_g_node& b) {
    // The halves are collected first, so that the walk over them has ended before the
    // rearrangement changes any constraints.
    HXL3_ptr_array<HXL3_h_node> open;
    for (HXL3_h_node& half : HXL3_open_h_nodes(node)) open.append(&half);
    HXL3_rearrange_constraints(node, open, lists.d_nodes, lists.unknown_g_nodes);
    return a.find_any_d_node_to(b);
  }

  HXL3_g_node& line_a = in_classes(line({{}, x}));
  HXL3_g_node& line_b = in_classes(line({{}, y}));
  HXL3_g_node& point_a = in_classes(point());
  HXL3_g_node& plane_a = in_classes(plane({{}, x}));
};

TEST_F(rearrangement, makes_lines_meet_that_share_a_point_or_a_plane) {
  for (HXL3_g_node* shared : {&point_a, &plane_a}) {
    HXL3_d_node &a = dimension(HXL3_COINCIDENT, *shared, line_a),
                &b = dimension(HXL3_COINCIDENT, *shared, line_b);
    HXL3_d_node* made = made_by(*shared, line_a, line_b);
    ASSERT_TRUE(made);
    EXPECT_TRUE(made->is_dimension(HXL3_MEETING));
    // Clears the graph for the next round. The constraint made through the point would otherwise
    // be found again when the plane is the shared node.
    for (HXL3_d_node* d : {&a, &b, made}) d->destroy();
  }
}

TEST_F(rearrangement, puts_a_point_on_the_plane_of_its_line) {
  dimension(HXL3_COINCIDENT, line_a, point_a);
  dimension(HXL3_COINCIDENT, line_a, plane_a);
  HXL3_d_node* made = made_by(line_a, point_a, plane_a);
  ASSERT_TRUE(made);
  EXPECT_TRUE(made->is_dimension(HXL3_COINCIDENT));
  made_by(line_a, point_a, plane_a);
  // One half leads to line_a and one to plane_a. A second constraint to the plane would make it 3.
  EXPECT_EQ(point_a.h_count, 2);  // once is enough
}

TEST_F(rearrangement, says_nothing_that_follows_from_others) {
  // Both lines go through the point and lie in the plane. Lines in one plane that are not parallel
  // meet anyway, so taking out the point adds nothing.
  for (HXL3_g_node* line : {&line_a, &line_b}) {
    dimension(HXL3_COINCIDENT, point_a, *line);
    dimension(HXL3_COINCIDENT, plane_a, *line);
  }
  EXPECT_FALSE(made_by(point_a, line_a, line_b));
}

}  // namespace
