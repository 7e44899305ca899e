/*
 * Checks what can be told of the position or direction of a node from the constraints that lead to
 * fixed geometry. The tests add constraints step by step and build a new propagation for each
 * question.
 */
#include "graph/resolve/known_from_fixed.h"

#include <gtest/gtest.h>

#include "support/graph.h"

namespace {

const HXL3_dir_3d x = HXL3_dir_3d::x_axis(), z = HXL3_dir_3d::z_axis();

class known_from_fixed : public testing::Test, protected graph {
 protected:
  HXL3_g_node& fixed(HXL3_g_node& node) {
    node.toggle_fixed();
    return node;
  }
  static bool is_known(HXL3_g_node& node, const HXL3_g_node* left_out = nullptr) {
    return HXL3_constraints_to_fixed_propagation(node, left_out).is_position_known();
  }

  HXL3_g_node& point_a = point({1, 1, 1});
  HXL3_g_node& point_b = point({2, 2, 2});
  HXL3_g_node& axis = fixed(line({{3, 0, 0}, z}));
  HXL3_g_node& floor = fixed(plane({{0, 0, 5}, z}));
};

TEST_F(known_from_fixed, is_a_point_that_others_hold) {
  dimension(HXL3_COINCIDENT, point_a, point_b);
  dimension(HXL3_COINCIDENT, point_a, axis);
  // Both constraints are there, but point_b is still loose, so point_a can slide along the axis.
  EXPECT_FALSE(is_known(point_a));
  dimension(HXL3_COINCIDENT, point_b, floor);
  dimension(HXL3_COINCIDENT, point_b, axis);
  {
    // While the propagation lives, point_a stands where the axis at x = 3 meets the floor at z =
    // 5. The end of the block puts it back.
    HXL3_constraints_to_fixed_propagation propagation(point_a, nullptr);
    ASSERT_TRUE(propagation.is_position_known());
    EXPECT_TRUE(coincident(point_a.geometry->position(), {3, 0, 5}));
  }
  EXPECT_TRUE(coincident(point_a.geometry->position(), {1, 1, 1}));
}

TEST_F(known_from_fixed, is_the_direction_of_a_parallel) {
  HXL3_g_node& loose = line({{}, x});
  EXPECT_FALSE(HXL3_constraints_to_fixed_propagation(loose, nullptr).is_direction_known());
  dimension(HXL3_PARALLEL, loose, axis);
  EXPECT_TRUE(HXL3_constraints_to_fixed_propagation(loose, nullptr).is_direction_known());
  // A parallel fixes the direction and leaves the line free to shift.
  EXPECT_FALSE(is_known(loose));
}

}  // namespace
