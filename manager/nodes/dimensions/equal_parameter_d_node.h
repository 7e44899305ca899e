#pragma once

#include "nodes/dimensions/d_node.h"

// Makes the parameters of two parameter nodes on the same curve or surface equal.
class HXL3_equal_parameter_d_node : public HXL3_d_node {
 public:
  // Without an application pointer it is an internal dimension.
  HXL3_equal_parameter_d_node(HXL3_p_node& first, HXL3_p_node& second, HXL3_node_list& list,
                              void* application_pointer = nullptr);
  void destroy() override;

  bool is_satisfied() const override;

  // Three geometries take part: the curve or surface, and the geometry at the other end of each parameter
  // node's dimension.
  HXL3_set_g_node* common_rigid_set() const override;
  bool ends_fixed() const override;
  int g_nodes(int room, HXL3_g_node** nodes, void** pointers) const override;
  int p_nodes(int room, HXL3_p_node** nodes, void** pointers) override;

 private:
  HXL3_p_node& first_;
  HXL3_p_node& second_;
  HXL3_g_node& second_point_;  // lists this dimension among its `symmetries`
};
