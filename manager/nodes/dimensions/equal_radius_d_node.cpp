/*
 * Hands its condition to a group, then leaves the graph as solved.
 */
#include "nodes/dimensions/equal_radius_d_node.h"

#include "nodes/quantities/equal_radius.h"

void HXL3_equal_radius_d_node::enter_graph() {
  HXL3_make_equal_radius_group(*g_node_1(), *g_node_2());
  set_aside();
  mark_solved();
}
