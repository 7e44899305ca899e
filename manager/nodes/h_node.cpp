/*
 * Links one end of a dimension into its geometry node's list, and moves it between the active and
 * the set-aside half-edges.
 */
#include "nodes/h_node.h"

#include "nodes/dimensions/d_node.h"
#include "nodes/g_node.h"
#include "nodes/quantities/p_node.h"

HXL3_h_node::HXL3_h_node(HXL3_d_node& dimension, HXL3_g_node& g_node)
    : HXL3_node(&g_node.h_nodes), d_node_(dimension) {}

void HXL3_h_node::destroy() {
  if (p_node) p_node->clear_h_node(*this);
  unlink();
}

void HXL3_h_node::set_aside() { move_to_list(&owner()->set_aside_h_nodes); }

void HXL3_h_node::restore_set_aside() {
  move_to_list(&owner()->h_nodes);
  move_to_front();
}
