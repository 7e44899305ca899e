#pragma once

#include "nodes/node_lists.h"

// Takes constraints out of the lists of the graph while all others are placed. They are back when it ends.
class HXL3_set_aside {
 public:
  explicit HXL3_set_aside(HXL3_node_lists& graph) : graph_(graph) {}
  ~HXL3_set_aside() { put_back(); }
  HXL3_set_aside(const HXL3_set_aside&) = delete;
  HXL3_set_aside& operator=(const HXL3_set_aside&) = delete;

  void add(HXL3_v_node& v);
  void put_back();
  const HXL3_typed_list<HXL3_d_node>& dimensions() const { return d_nodes_; }

 private:
  HXL3_node_lists& graph_;
  HXL3_typed_list<HXL3_d_node> d_nodes_;
  HXL3_typed_list<HXL3_r_node> r_nodes_;
  HXL3_typed_list<HXL3_e_node> e_nodes_;
};
