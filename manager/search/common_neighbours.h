#pragma once

#include <vector>

#include "nodes/dimensions/d_node.h"

// Small patterns of open constraints. Only the node with fewer constraints is looked through, so that a node
// on which hundreds hang costs no more for each.

using HXL3_relation_test = bool (*)(const HXL3_d_node&);

inline HXL3_d_node* HXL3_find_between(const HXL3_g_node& a, const HXL3_g_node& b,
                                      HXL3_relation_test relates) {
  if (a.h_count > b.h_count) return HXL3_find_between(b, a, relates);
  for (const HXL3_h_node& half : HXL3_open_h_nodes(a))
    if (half.partner()->owner() == &b && relates(half.d_node())) return &half.d_node();
  return nullptr;
}

struct HXL3_common_neighbour {
  HXL3_g_node* node;
  HXL3_d_node* to_first;
  HXL3_d_node* to_second;
};

// What is related to both, to each in its way.
inline std::vector<HXL3_common_neighbour> HXL3_common_neighbours(const HXL3_g_node& first,
                                                                 HXL3_relation_test to_first,
                                                                 const HXL3_g_node& second,
                                                                 HXL3_relation_test to_second) {
  const bool is_swapped = first.h_count > second.h_count;
  const HXL3_g_node &from = is_swapped ? second : first, &to = is_swapped ? first : second;
  std::vector<HXL3_common_neighbour> found;
  for (const HXL3_h_node& half : HXL3_open_h_nodes(from)) {
    HXL3_g_node* node = half.partner()->owner();
    if (node == &to || !(is_swapped ? to_second : to_first)(half.d_node())) continue;
    HXL3_d_node* other = HXL3_find_between(*node, to, is_swapped ? to_first : to_second);
    if (!other) continue;
    found.push_back({node, is_swapped ? other : &half.d_node(), is_swapped ? &half.d_node() : other});
  }
  return found;
}
