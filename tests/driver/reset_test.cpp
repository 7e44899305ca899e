// What an evaluation leaves in the graph, until a reset.

#include <gtest/gtest.h>

#include "nodes/quantities/p_node.h"
#include "support/application_graph.h"

namespace {

class reset : public testing::Test, protected application_graph {};

// The set becomes fixed only through its members: with all three points fixed, initialise_graph
// reports the set itself as fixed.
TEST_F(reset, frees_a_set_that_was_held_by_its_fixed_members) {
  HXL3_g_node& body = *driver.building.add_g(app.set({}));
  HXL3_g_node* corner = nullptr;
  for (const vec& at : {vec{0, 0, 0}, vec{1, 0, 0}, vec{0, 1, 0}}) {
    corner = driver.building.add_g(app.point(at));
    driver.building.move_to_set(corner, &body);
    driver.building.fix(corner);
  }
  driver.evaluation.initialise_graph();
  EXPECT_TRUE(body.is_fixed());
  // corner still names the last point added, {0, 1, 0}. Two of three fixed points are not enough,
  // so the set is free at once, and the next initialise_graph must not fix it again.
  driver.building.fix(corner);  // frees it
  EXPECT_FALSE(body.is_fixed());
  driver.evaluation.initialise_graph();
  EXPECT_FALSE(body.is_fixed());
}

TEST_F(reset, ends_the_parameter_nodes_of_the_last_evaluation_but_none_of_the_application) {
  in_memory::geometry* curve = app.curve(in_memory::along_x);
  in_memory::geometry* point = app.point({0, 1, 0});
  HXL3_g_node *on = driver.building.add_g(curve), *off = driver.building.add_g(point);
  HXL3_d_node* gap = driver.building.add_d(app.distance(point, curve, 1)->to_parameter(curve, 0.5), off, on);
  on->add_internal_p_node(*gap);
  driver.state = HXL3_driver_state::computed;
  in_memory::parameter place;
  const HXL3_p_node* node = driver.building.parameter_node(&place, on, gap);
  // The state is set by hand because no evaluation runs here; reset then works as it would after
  // one.
  driver.state = HXL3_driver_state::computed;
  driver.evaluation.reset();
  EXPECT_EQ(on->p_nodes.first(), node);
  EXPECT_EQ(node->application_pointer(), &place);
  driver.building.erase_d(gap);
}

}  // namespace
