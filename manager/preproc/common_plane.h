#pragma once

#include <unordered_map>
#include <vector>

#include "preproc/plane_heights.h"

class HXL3_d_node;
class HXL3_g_node;

// The planes in which constraints hold geometry. They are stored, since thousands of nodes may lie in one
// plane.
class HXL3_common_planes {
 public:
  // Notes in the record of a distance or tangency in which plane both ends lie, so that they have sides
  // there, and whether they have to be parallel.
  void note(HXL3_d_node& d);
  bool lies_in(const HXL3_g_node& node, const HXL3_g_node& plane);

 private:
  HXL3_g_node* find_common_plane(const HXL3_d_node& d);
  const std::vector<HXL3_g_node*>& planes_through(const HXL3_g_node& node);

  std::unordered_map<const HXL3_g_node*, std::vector<HXL3_g_node*>> known_;
  HXL3_plane_heights heights_;
};
