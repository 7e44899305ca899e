/*
 * An equal-radius constraint that enters the graph puts both circles into one radius group and is
 * itself set aside, so that it isn't solved beside the group.
 */
#include "nodes/dimensions/equal_radius_d_node.h"

#include <gtest/gtest.h>

#include "application/model.h"
#include "nodes/quantities/equal_radius.h"
#include "support/graph.h"

TEST(equal_radius_dimension, leaves_the_radii_to_their_group) {
  graph g;
  in_memory::dimension told;
  told.type = HXL3_EQUAL_RADIUS;
  HXL3_g_node &a = g.circle(), &b = g.circle();
  auto& d = *new HXL3_equal_radius_d_node(a, b, g.lists.d_nodes, &told);
  d.reset();
  d.enter_graph();
  EXPECT_TRUE(d.is_set_aside());
  EXPECT_EQ(HXL3_equal_radius::group_of(a), HXL3_equal_radius::group_of(b));
}
