#include "nodes/dimensions/equal_radius_d_node.h"

#include "nodes/quantities/equal_radius.h"

void HXL3_equal_radius_d_node::reset() {
  HXL3_make_equal_radius_group(*g_node_1(), *g_node_2());
  radius_nodes_ = {HXL3_radius_entry_of(*g_node_1()), HXL3_radius_entry_of(*g_node_2())};
  set_aside(HXL3_solve_state::unsolved);
  HXL3_d_node::reset();
  set_status(HXL3_solve_state::solved);
}

void HXL3_equal_radius_d_node::clean_up() {
  radius_nodes_ = {};
  HXL3_d_node::clean_up();
}

void HXL3_equal_radius_d_node::merge_reported_status(HXL3_d_node_status) {
  if (between_known || !radius_nodes_[0] || !radius_nodes_[1])
    return HXL3_d_node::merge_reported_status(HXL3_D_NOT_CHANGED);
  for (const HXL3_r_node* radius : radius_nodes_)
    HXL3_d_node::merge_reported_status(radius->reported.current);
}
