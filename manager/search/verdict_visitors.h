#pragma once

#include "nodes/solve_state.h"
#include "search/all_connected_data.h"

// Tell all that is linked to a geometry what came of placing it.

// The geometry stays where the step found it, and so does what has moved with it. Goes everywhere, except to
// what is still to be placed.
class HXL3_not_changed_data : public HXL3_all_connected_data {
 public:
  // With one_level only the constraints on the node itself are told.
  explicit HXL3_not_changed_data(bool one_level) : one_level_(one_level) {}

  bool visit(HXL3_g_node& node) override;
  bool visit_owner(HXL3_variable_g_node& variable) override;
  bool visit_equation(HXL3_e_node& equation) override;
  bool visit_equal_group(HXL3_equal_size& group, HXL3_v_node& arrival) override;

  bool cross_edge(HXL3_h_node& half) override;
  HXL3_g_node* edge_target(HXL3_h_node& half) override;
  bool cross_to_rigid_set(HXL3_set_g_node&) override { return true; }
  bool cross_to_outer(HXL3_g_node& copy) override;
  bool cross_to_linked(HXL3_g_node&) override { return true; }
  bool cross_from_angular(HXL3_g_node&) override { return true; }
  bool cross_to_attached(HXL3_g_node&) override { return true; }
  bool cross_from_alias(HXL3_g_node&) override { return true; }
  bool cross_relation(HXL3_cf_node&) override { return !one_level_; }
  bool cross_use(HXL3_cf_node&) override { return true; }
  bool cross_equal_member(HXL3_equal_size&, HXL3_v_node&) override { return true; }

 private:
  const bool one_level_;
};

// The geometry contradicts the constraints that it should be placed by. What is at their other ends has met
// its own, and isn't to blame.
class HXL3_not_consistent_data : public HXL3_all_connected_data {
 public:
  explicit HXL3_not_consistent_data(HXL3_solve_state verdict) : verdict_(verdict) {}

  bool visit(HXL3_g_node& node) override;
  bool visit_owner(HXL3_variable_g_node& variable) override;
  bool visit_equation(HXL3_e_node& equation) override;
  bool visit_equal_group(HXL3_equal_size& group, HXL3_v_node& arrival) override;

  bool cross_edge(HXL3_h_node& half) override;
  HXL3_g_node* edge_target(HXL3_h_node& half) override;
  bool cross_to_outer(HXL3_g_node&) override { return false; }
  bool cross_to_member(HXL3_g_node&) override { return false; }
  bool cross_relation(HXL3_cf_node& link) override;
  bool cross_use(HXL3_cf_node& link) override;
  bool cross_equal_member(HXL3_equal_size& group, HXL3_v_node& member) override;

 private:
  const HXL3_solve_state verdict_;
};
