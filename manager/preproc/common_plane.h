#pragma once

#include <unordered_map>
#include <vector>

#include "preproc/plane_stacks.h"

class HXL3_d_node;
class HXL3_g_node;

// In which plane constraints hold both ends of a distance or tangency, and what else follows from planes. As
// long as this lives, it knows the planes of what thousands may hang on.
class HXL3_common_planes {
 public:
  void note(HXL3_d_node& d);  // in its record
  bool lies_in(const HXL3_g_node& node, const HXL3_g_node& plane);

 private:
  HXL3_g_node* find(const HXL3_d_node& d);
  const std::vector<HXL3_g_node*>& planes_through(const HXL3_g_node& node);

  std::unordered_map<const HXL3_g_node*, std::vector<HXL3_g_node*>> known_;
  HXL3_plane_stacks stacks_;
};
