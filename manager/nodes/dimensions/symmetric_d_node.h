#pragma once

#include "nodes/star_nodes.h"

// A symmetry: a plane mirrors one end onto the other. The graph knows it as a star, and the solving stages
// work on the arms of that.
class HXL3_symmetric_d_node : public HXL3_d_node {
 public:
  HXL3_symmetric_d_node(std::unique_ptr<HXL3_internal_dimension> internal, HXL3_g_node& g1, HXL3_g_node& g2,
                        HXL3_g_node& plane, HXL3_node_list& list, void* application_pointer = nullptr);
  void destroy() override;

  void enter_graph() override;
  // For a symmetry that replaces another during the resolution: only its directions are
  // still open.
  void build_star();

  void update_record() override;

  // Of the one when the other is known.
  int dof() const override { return given_g_node_1()->geometry->n_dof(); }

  HXL3_g_node* symmetry_plane() override { return &plane_; }
  HXL3_star_node* symmetry_star() override { return star; }
  HXL3_set_g_node* common_rigid_set() const override { return mirrored().common_rigid_set(); }
  bool ends_fixed() const override { return mirrored().are_fixed(); }
  bool is_given_between_fixed_or_set() const override { return is_between_fixed_or_set(); }
  bool is_met_as_given() const override;
  HXL3_satisfaction check_satisfied(HXL3_g_node* g1 = nullptr, HXL3_g_node* g2 = nullptr) const override;
  int g_nodes(int room, HXL3_g_node** nodes, void** pointers) const override;

  HXL3_symmetry_star* star = nullptr;  // lives in the graph, and is forgotten here when it ends

 private:
  HXL3_mirrored_g_nodes mirrored() const { return {g_node_1(), g_node_2(), &plane_}; }
  void start_star();
  bool are_radii_contradicted() const;
  void join_radii();

  HXL3_g_node& plane_;
};
