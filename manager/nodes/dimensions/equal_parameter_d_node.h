#pragma once

#include "nodes/dimensions/d_node.h"

// Says that two parameter nodes on one curve or surface are at the same parameters.
class HXL3_equal_parameter_d_node : public HXL3_d_node {
 public:
  // Without an application pointer it is the manager's own.
  HXL3_equal_parameter_d_node(HXL3_p_node& first, HXL3_p_node& second, HXL3_node_list& list,
                              void* application_pointer = nullptr);
  void destroy() override;

  bool is_satisfied() const override;

  // Three geometries take part: the one that they share, and what meets it at the two places.
  HXL3_set_g_node* common_rigid_set() const override;
  bool ends_fixed() const override;
  int g_nodes(int room, HXL3_g_node** nodes, void** pointers) const override;
  int p_nodes(int room, HXL3_p_node** nodes, void** pointers) override;

 private:
  HXL3_p_node& first_;
  HXL3_p_node& second_;
  HXL3_g_node& second_point_;  // knows of it, as a mirror of its symmetries
};
