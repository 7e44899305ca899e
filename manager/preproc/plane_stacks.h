#pragma once

#include <unordered_set>
#include <vector>

#include "preproc/relation_classes.h"

class HXL3_d_node;
class HXL3_g_node;

// Parallel planes whose distances are known lie in a stack. What lies over one of them, on the side where it
// was drawn, has a height over them all.
class HXL3_plane_stacks {
 public:
  // Whether the axes can only have their distance side by side: they cross each other over a plane just as
  // far apart as their heights are.
  bool lay_side_by_side(HXL3_d_node& distance);

 private:
  void take_up(HXL3_g_node& axis);  // and the planes of all that hangs on it by planes
  std::vector<HXL3_certain_tie::end> heights_of(HXL3_g_node& axis, const HXL3_certain_tie::end& place);

  std::unordered_set<const HXL3_g_node*> known_;  // and their bodies
  HXL3_relation_classes classes_;
};
