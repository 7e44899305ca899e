#pragma once

#include "nodes/dimensions/d_node.h"

// An internal dimension that fixes one parameter of a parameter node. It lies between the same two geometries
// as the dimension of the parameter node.
class HXL3_parameter_d_node : public HXL3_d_node {
 public:
  HXL3_parameter_d_node(HXL3_p_node& p_node, int index, HXL3_g_node& g1, HXL3_g_node& g2,
                        HXL3_node_list& list)
      : HXL3_d_node(HXL3_int_dim_tv(HXL3_SHARED_PARAMETER), g1, g2, list), p_node_(p_node), index_(index) {}

  HXL3_p_node* parameter_p_node() const override { return &p_node_; }
  int parameter_index() const override { return index_; }  // 0: t or u; 1: v

 private:
  HXL3_p_node& p_node_;
  const int index_;
};
