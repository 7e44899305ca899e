#pragma once

class HXL3_g_node;

// Asks whether constraints without a value tie a geometry to fixed ones so that its place is known, though it
// is still to be placed. As long as the object lives, the geometry stands there.
class HXL3_constraints_to_fixed_propagation {
 public:
  // What shares its centre with the node that is left out doesn't count.
  HXL3_constraints_to_fixed_propagation(HXL3_g_node& asked, HXL3_g_node* left_out);
  ~HXL3_constraints_to_fixed_propagation();
  HXL3_constraints_to_fixed_propagation(const HXL3_constraints_to_fixed_propagation&) = delete;
  HXL3_constraints_to_fixed_propagation& operator=(const HXL3_constraints_to_fixed_propagation&) = delete;

  bool is_position_known();
  bool is_direction_known();
};
