#pragma once

#include <vector>

#include "decompose/set_g_node.h"

struct HXL3_boundary_member {
  HXL3_g_node* node;
  bool only_direction;  // nothing holds it in place
  int leader;           // its index among the members; the own one for a leader
};

// The members of a rigid set that constraints hold from outside. Up to three of them, the leaders, stand for
// the whole set: where they are, it is. Any other one stays in place whenever one of the leaders does.
class HXL3_set_boundary {
 public:
  explicit HXL3_set_boundary(HXL3_set_g_node& set);

  HXL3_resolution_code code = HXL3_resolution_code::not_now;
  std::vector<HXL3_boundary_member> members;

 private:
  void collect(HXL3_set_g_node& set);
  int find_leader(const HXL3_boundary_member& follower) const;
  bool are_tied(const std::vector<const HXL3_boundary_member*>& group) const;
};
