#pragma once

#include <vector>

#include "nodes/basic_g_node.h"
#include "search/all_connected_data.h"

// Gathers what has to be solved together with a geometry: all that hangs on it by open constraints, up to
// known nodes.
class HXL3_subdiagram_data final : public HXL3_all_connected_data {
 public:
  // With follow_sets the walk goes on to the other copies of a split geometry, but to none that a rigid set
  // holds.
  explicit HXL3_subdiagram_data(bool follow_sets) : follow_sets_(follow_sets) {}

  void gather(HXL3_basic_g_node& start);

  HXL3_ptr_array<HXL3_basic_g_node> g_nodes;   // the unknowns, of every kind
  HXL3_ptr_array<HXL3_v_node> v_nodes;         // the constraints on them, each once
  HXL3_ptr_array<HXL3_basic_g_node> boundary;  // known nodes that the constraints lead to

  bool visit(HXL3_g_node& node) override;
  bool visit_owner(HXL3_variable_g_node& variable) override;
  bool visit_equation(HXL3_e_node& equation) override;
  bool visit_equal_group(HXL3_equal_size& group, HXL3_v_node& arrival) override;

  bool cross_edge(HXL3_h_node& half) override;
  HXL3_g_node* edge_target(HXL3_h_node& half) override;
  bool cross_to_rigid_set(HXL3_set_g_node&) override { return true; }
  bool cross_to_outer(HXL3_g_node& copy) override;
  bool cross_to_member(HXL3_g_node& copy) override;
  bool cross_relation(HXL3_cf_node& link) override;
  bool cross_use(HXL3_cf_node& link) override;
  bool cross_equal_member(HXL3_equal_size&, HXL3_v_node&) override { return true; }

 private:
  bool is_reached_itself(const HXL3_g_node& node) const;

  std::vector<HXL3_g_node*> known_radii_;  // where the walk stopped because the radius is known
  const bool follow_sets_;
};
