/*
 * Checks that a resolved set can be placed only as long as its leader is not lost. The nodes are
 * marked as solved and moved to the resolved list by hand, in place of a solver.
 */
#include "graph/resolve/resolved_set.h"

#include <gtest/gtest.h>

#include "nodes/relation_classes.h"
#include "support/graph.h"

namespace {

// What is resolved last stands first, and is placed first.
TEST(resolved_set, passes_on_what_became_of_its_leader) {
  graph g;
  HXL3_parallel_registry registry;
  auto& parallels = *new HXL3_parallel_class(registry);
  HXL3_g_node &leader = g.line(), &follower = g.line(), &other = g.line();
  auto& set = *new HXL3_resolved_set(g.lists.unknown_g_nodes, leader, false);
  set.try_resolve(g.lists.resolved_g_nodes, g.lists.unknown_g_nodes, g.lists.d_nodes);
  for (HXL3_g_node* node : {&follower, &other, &leader}) {
    node->solve_state = HXL3_solve_state::solved;
    node->move_to_list(&g.lists.resolved_g_nodes);
    if (node != &other) new HXL3_parallel_node(parallels, *node);
  }

  EXPECT_TRUE(set.compute_position(false));
  // Nothing but this state changes between the two calls, so the different answer comes from the
  // leader.
  leader.solve_state = HXL3_solve_state::lost;
  EXPECT_FALSE(set.compute_position(false));
}

}  // namespace
