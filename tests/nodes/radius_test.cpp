/*
 * Checks radius dimensions on a circle of radius 3: when they count as satisfied, and what is
 * erased along with them. The fixture keeps the application's objects in a base class that
 * outlives the graph.
 */
#include <gtest/gtest.h>

#include "application/model.h"
#include "nodes/quantities/r_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "support/graph.h"

namespace {

struct told_objects {
  in_memory::dimension told;
  in_memory::variable value;
};

class radius : public testing::Test, protected told_objects, protected graph {
 protected:
  HXL3_r_node& ask_for(double asked) {
    told.type = HXL3_RADIUS;
    told.value = asked;
    auto* node = new HXL3_r_node(round, lists.r_nodes, &told);
    node->update_from_application();
    node->reset();
    return *node;
  }

  HXL3_g_node& round = circle({{0, 0, 0}, {0, 0, 1}}, 3);
};

TEST_F(radius, is_satisfied_within_the_resolution) {
  // An error of 2e-8 is too much in either direction, while 5e-9 lies within the resolution. Once
  // set aside, a radius counts as satisfied whatever its error.
  for (const auto& [error, is_satisfied] : {std::pair{2e-8, false}, {-2e-8, false}, {-5e-9, true}}) {
    HXL3_r_node& node = ask_for(3 + error);
    EXPECT_EQ(node.is_satisfied(), is_satisfied) << error;
    node.set_aside();
    EXPECT_TRUE(node.is_satisfied());
  }
}

TEST_F(radius, is_erased_with_its_variable) {
  HXL3_r_node& node = ask_for(3);
  // The variable stands for the value of this radius, so it can't remain without it.
  new HXL3_variable_g_node(&value, lists.unknown_g_nodes, &node);
  node.destroy();
  EXPECT_TRUE(told.is_erased);
  EXPECT_TRUE(value.is_erased);
  EXPECT_TRUE(round.radius_entries.is_empty());
}

}  // namespace
