/*
 * Checks how nodes take over geometry from the application, and what fixing a node does to its
 * freedom and state.
 */
#include "nodes/g_node.h"

#include <gtest/gtest.h>

#include "nodes/dimensions/symmetric_d_node.h"
#include "nodes/quantities/r_node.h"
#include "support/application_graph.h"

namespace {

struct geometry_nodes : testing::Test, application_graph {};

TEST_F(geometry_nodes, have_a_solving_kind) {
  using kind = HXL3_g_node_type;
  const HXL3_g_node& torus = of_application(app.torus({}, {0, 0, 1}, 5, 1), kind::torus);
  const HXL3_g_node& ellipse = of_application(app.ellipse({}, {0, 0, 1}, {1, 0, 0}, 5, 1), kind::ellipse);
  EXPECT_EQ(torus.type, kind::parametric_surface);
  EXPECT_EQ(ellipse.type, kind::parametric_curve);
  // At parameter 0 the torus point lies on the outer equator, 5 + 1 from the centre, and the
  // ellipse point at the end of the major radius of 5.
  EXPECT_NEAR(length(torus.geometry->evaluate_surface(0, 0).point), 6, 1e-12);
  EXPECT_NEAR(length(ellipse.geometry->evaluate(0).point), 5, 1e-12);
}

TEST_F(geometry_nodes, can_be_fixed_and_freed) {
  HXL3_g_node& node = of_application(app.point({}), HXL3_g_node_type::point);
  // Starts from a placed state, so that the last check shows that freeing the node took this away.
  node.solve_state = HXL3_solve_state::determined;
  EXPECT_EQ(node.free_dof(), 3);
  node.toggle_fixed();
  EXPECT_TRUE(node.is_fixed());
  EXPECT_EQ(node.free_dof(), 0);
  node.toggle_fixed();
  EXPECT_EQ(node.free_dof(), 3);
  EXPECT_FALSE(node.is_placed());  // until the next evaluation
}

}  // namespace
