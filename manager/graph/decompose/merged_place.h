#pragma once

#include <vector>

#include "graph/decompose/rigid_mate.h"

class HXL3_g_node;

// What a rigid set keeps while another one, its outer set, holds its members and moves it.
struct HXL3_merged_place {
  HXL3_rigid_mate mate;               // by which it was merged
  std::size_t follower_count;         // of the sets before it in the outer one's list that move with it
  std::vector<HXL3_g_node*> members;  // its own
  HXL3_transform_3d in_outer_set{};   // its motion, seen from the outer set
  // Where it stood in the outer set when the constraints were looked through. What was found out then holds
  // as long as it stands there.
  HXL3_transform_3d known_place{};
};
