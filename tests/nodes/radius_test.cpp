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

  HXL3_g_node& round = circle({{0, 0, 0}, {0, 0, 1}, 3});
};

TEST_F(radius, is_met_within_the_resolution) {
  for (const auto& [error, expected] : {std::pair{2e-8, HXL3_satisfaction::violated},
                                        {-5e-9, HXL3_satisfaction::nearly},
                                        {5e-11, HXL3_satisfaction::satisfied}}) {
    HXL3_r_node& node = ask_for(3 + error);
    EXPECT_EQ(node.check_radius(), expected);
    EXPECT_EQ(node.is_met(), expected != HXL3_satisfaction::violated);
    node.set_aside();
    EXPECT_TRUE(node.is_met());
  }
}

TEST_F(radius, returns_to_its_geometry) {
  HXL3_r_node& node = ask_for(3);
  HXL3_g_node& copy = circle();
  round.radius_entries.first()->move_to(copy.radius_entries);
  EXPECT_EQ(&node.g_node(), &copy);
  node.restore_link();
  EXPECT_EQ(&node.g_node(), &round);
}

TEST_F(radius, ends_with_its_variable) {
  HXL3_r_node& node = ask_for(3);
  auto* variable = new HXL3_variable_g_node(&value, lists.unknown_g_nodes, &node);
  variable->set_value(4);
  EXPECT_EQ(node.check_radius(), HXL3_satisfaction::violated);
  EXPECT_EQ(variable->main_radius(), &node);
  node.destroy();
  EXPECT_TRUE(told.is_erased);
  EXPECT_TRUE(value.is_erased);
  EXPECT_TRUE(round.radius_entries.is_empty());
}

}  // namespace
