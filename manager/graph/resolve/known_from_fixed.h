#pragma once

#include <unordered_map>
#include <vector>

#include "nodes/g_node.h"

// Asks whether constraints without a value tie a geometry to fixed ones so that its place is known, though it
// is still to be placed. What they go by may itself be known in this way only. As long as the object lives,
// all that is known stands in its place.
class HXL3_constraints_to_fixed_propagation {
 public:
  // What shares its centre with the node that is left out doesn't count.
  HXL3_constraints_to_fixed_propagation(HXL3_g_node& asked, const HXL3_g_node* left_out)
      : asked_(asked), left_out_(left_out) {}
  ~HXL3_constraints_to_fixed_propagation();
  HXL3_constraints_to_fixed_propagation(const HXL3_constraints_to_fixed_propagation&) = delete;
  HXL3_constraints_to_fixed_propagation& operator=(const HXL3_constraints_to_fixed_propagation&) = delete;

  bool is_position_known() { return find_out(asked_) == known::place; }
  bool is_direction_known() { return find_out(asked_) != known::nothing; }

 private:
  enum class known { nothing, direction, place };

  known find_out(HXL3_g_node& node);
  known derive(HXL3_g_node& node);
  bool do_settle(known what, HXL3_g_node& node, const std::vector<HXL3_h_node*>& constraints);

  HXL3_g_node& asked_;
  const HXL3_g_node* const left_out_;
  std::unordered_map<HXL3_g_node*, known> found_;  // nothing also while it is being found out
  std::vector<std::pair<HXL3_geometry*, HXL3_transform_3d>> moved_;  // and from where
};
