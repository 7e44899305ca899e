#include "nodes/copy_g_node.h"

#include <gtest/gtest.h>

#include "nodes/dimensions/copy_d_node.h"
#include "support/application_graph.h"

namespace {

// The distance goes to the far side of a ball, also in a trial system. That starts from where things were
// before the present evaluation.
TEST(copied_geometry, is_what_copied_dimensions_end_on) {
  application_graph g;
  HXL3_g_node& ball = g.of_application(g.app.sphere({}, 1), HXL3_g_node_type::sphere);
  HXL3_g_node& wall = g.plane({{0, 9, 0}, HXL3_dir_3d::y_axis()});
  HXL3_help_point far_side(*ball.geometry);
  far_side.set_point({0, -1, 0});
  auto request = HXL3_int_dim_tvhp(HXL3_DISTANCE, 10, *ball.geometry, *wall.geometry, &far_side, nullptr);
  auto& original = *new HXL3_d_node(std::move(request), ball, wall, g.lists.d_nodes);
  ball.geometry->apply_current(HXL3_transform_3d::translation_by({0, 7, 0}));

  graph trial;
  auto& ball_there = *new HXL3_copy_g_node(ball, trial.lists.unknown_g_nodes);
  auto& wall_there = *new HXL3_copy_g_node(wall, trial.lists.unknown_g_nodes);
  auto& copy = *new HXL3_copy_d_node(ball_there, wall_there, original, trial.lists.d_nodes);
  EXPECT_EQ(copy.check_satisfied(), HXL3_satisfaction::satisfied);
}

}  // namespace
