#pragma once

#include "nodes/dimensions/d_node.h"

// A symmetry: the ends are mirror images of each other in a plane.
class HXL3_symmetric_d_node : public HXL3_d_node {
 public:
  HXL3_symmetric_d_node(std::unique_ptr<HXL3_internal_dimension> internal, HXL3_g_node& g1, HXL3_g_node& g2,
                        HXL3_g_node& plane, HXL3_node_list& list, void* application_pointer = nullptr);
  void destroy() override;

  // All freedoms of one end, if the other one is known.
  int dof() const override { return g_node_1()->geometry->n_dof(); }

  HXL3_g_node* symmetry_plane() const override { return &plane_; }
  HXL3_set_g_node* common_rigid_set() const override;
  bool ends_fixed() const override;
  bool is_satisfied() const override;
  bool directions_in_sense() const override;
  int g_nodes(int room, HXL3_g_node** nodes, void** pointers) const override;

 private:
  HXL3_g_node& plane_;
};
