#pragma once

#include "nodes/node_lists.h"

// Constraints that don't count while all others are placed: they are taken out of the lists of the graph.
class HXL3_set_aside {
 public:
  explicit HXL3_set_aside(HXL3_node_lists& graph) : graph_(graph) {}

  void add(HXL3_v_node& v);
  void put_back();
  const HXL3_typed_list<HXL3_d_node>& dimensions() const { return d_nodes_; }

 private:
  HXL3_node_lists& graph_;
  HXL3_typed_list<HXL3_d_node> d_nodes_;
  HXL3_typed_list<HXL3_r_node> r_nodes_;
  HXL3_typed_list<HXL3_e_node> e_nodes_;
};
