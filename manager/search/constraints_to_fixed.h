#pragma once

#include "search/all_connected_data.h"

class HXL3_d_node;

// Gathers the free geometry that hangs together with a node, the fixed geometry where that ends, and the
// constraints in between. With a centre node it stays among constraints without a value, and outside the
// geometry that shares that centre.
class HXL3_constraints_to_fixed_data : public HXL3_all_connected_data {
 public:
  HXL3_constraints_to_fixed_data(HXL3_ptr_array<HXL3_g_node>& fixed_nodes,
                                 HXL3_ptr_array<HXL3_g_node>& free_nodes, HXL3_ptr_array<HXL3_d_node>& edges,
                                 const HXL3_g_node* centre = nullptr)
      : fixed(fixed_nodes), free(free_nodes), edges_(edges), centre_(centre) {}

  bool visit(HXL3_g_node& node) override;
  bool visit_owner(HXL3_variable_g_node&) override { return false; }
  bool visit_equation(HXL3_e_node&) override { return false; }

  bool cross_edge(HXL3_h_node& half) override;
  bool cross_inside_set() override { return true; }
  bool cross_to_outer(HXL3_g_node&) override { return !centre_; }
  bool cross_to_member(HXL3_g_node&) override { return !centre_; }

 protected:
  HXL3_ptr_array<HXL3_g_node>& fixed;
  HXL3_ptr_array<HXL3_g_node>& free;

 private:
  bool shares_centre(const HXL3_g_node& node) const;

  HXL3_ptr_array<HXL3_d_node>& edges_;  // stays empty without a centre node
  const HXL3_g_node* const centre_;
};
