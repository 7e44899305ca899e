/*
 * Couples a target value to the radius of a single geometry node, which it reaches through its
 * link node.
 */
#pragma once

#include "nodes/g_node.h"
#include "nodes/quantities/entry_nodes.h"
#include "nodes/v_node.h"

// A radius dimension of a circle, cylinder or sphere.
class HXL3_r_node : public HXL3_v_node {
 public:
  HXL3_r_node(HXL3_g_node& g_node, HXL3_node_list& list, void* application_pointer);
  void destroy() override;

  HXL3_r_node* as_r_node() override { return this; }
  HXL3_hr_node& radius_link() const { return *radius_link_; }
  HXL3_g_node& g_node() const { return radius_link().owner(); }

  bool is_between_known() const override;
  HXL3_set_g_node* common_rigid_set() const override;

  // The stored target, whereas measure() gives the radius that the geometry has now.
  double required_value() const { return data_->value(); }
  bool measure(double& value) const override;
  bool is_satisfied() const override;

 private:
  // Made by the constructor and ended by destroy(); g_node() depends on it.
  HXL3_hr_node* radius_link_;
};
