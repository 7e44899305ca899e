#pragma once

#include <unordered_map>

#include "foundation/eq_elt.h"
#include "nodes/node_lists.h"

// Tells which circles and planes constraints put into one plane. It is made for many questions; for a single
// one there is HXL3_g_node::common_identical_neighbour. Centres must be classified before.
class HXL3_flat_geometry {
 public:
  explicit HXL3_flat_geometry(const HXL3_node_lists& lists);

  bool in_one_plane(const HXL3_g_node& a, const HXL3_g_node& b);

 private:
  std::unordered_map<const HXL3_g_node*, HXL3_eq_elt> elements_;
};
