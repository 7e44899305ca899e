#pragma once

#include <vector>

#include "nodes/set_g_node.h"

struct HXL3_boundary_member {
  HXL3_g_node* node;
  bool only_direction;  // nothing holds it in place
  int leader;           // its index among the members; the own one for a leader
};

// A dimension that will tie two members when they stand alone.
struct HXL3_boundary_tie {
  int first, second;  // among the members
  std::int32_t type;
  int freedoms;
};

// The members of a rigid set that constraints hold from outside. Up to three of them, the leaders, stand for
// the whole set: where they are, it is. Any other one stays in place whenever one of the leaders does.
class HXL3_set_boundary {
 public:
  explicit HXL3_set_boundary(HXL3_set_g_node& set);

  bool is_leader(int i) const { return members[i].leader == i; }
  // What ties the members, apart from what they know by the constraints on them.
  std::vector<HXL3_boundary_tie> find_ties(HXL3_node_list& dimensions) const;

  HXL3_resolution_code code = HXL3_resolution_code::not_now;
  std::vector<HXL3_boundary_member> members;
  bool leads_to_one_body = false;  // be it a geometry, a set, or all that is fixed

 private:
  void collect();
  int find_leader(const HXL3_boundary_member& follower) const;
  bool are_tied(const std::vector<const HXL3_boundary_member*>& group) const;

  HXL3_set_g_node& set_;
};

// Whether the members can be placed one after the other, once they stand alone. Where ties hold them in place
// it takes all constraints together to tell which of several solutions is meant.
bool HXL3_can_go_one_by_one(const HXL3_set_boundary& boundary, const std::vector<HXL3_boundary_tie>& ties);
