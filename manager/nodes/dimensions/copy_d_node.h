#pragma once

#include "nodes/dimensions/d_node.h"

// Stands for a dimension between other geometry nodes, where the graph is split or a part of it is copied. It
// has no record of its own: what is asked for is in the record of the original, and what is found out goes
// there.
class HXL3_copy_d_node : public HXL3_d_node {
 public:
  // A copy of a copy stands for the original too.
  HXL3_copy_d_node(HXL3_g_node& g1, HXL3_g_node& g2, HXL3_d_node& copied, HXL3_node_list& list)
      : HXL3_d_node(nullptr, g1, g2, list, nullptr, copied.dimension_type()), original_(*copied.source()) {}

  HXL3_d_node* source() override { return &original_; }
  HXL3_dimension_data* dimension_data() const override { return original_.dimension_data(); }
  void compute_dof() const override { freedom_count_ = original_.dof(); }
  // Part of the graph may be missing here, such as the plane that two lines lie in.
  bool implies_parallel() const override { return lies_flat || original_.implies_parallel(); }

  // A distance depends on the radii and sides of the geometry here; an angle does not.
  bool required_value(double& value, bool circle_as_centre) const override {
    return is_angle_like() ? original_.required_value(value, circle_as_centre)
                           : HXL3_d_node::required_value(value, circle_as_centre);
  }

  void update_internal_status() override {}

  bool lies_flat = false;  // side by side, though the original may mean axes that cross

 private:
  HXL3_d_node& original_;
};
