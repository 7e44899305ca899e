#pragma once

#include <optional>
#include <vector>

#include "graph/decompose/rigid_mate.h"

class HXL3_d_node;
class HXL3_set_g_node;

// A rigid set, with what mates it to each of its neighbours.
struct HXL3_mated_body {
  struct joint {
    int other;
    const std::vector<HXL3_d_node*>* dimensions;
    bool can_hold;  // they depend on nothing but these two
  };

  HXL3_set_g_node* set;
  bool can_move;
  std::vector<joint> joints{};
};

struct HXL3_found_place {
  int body;
  HXL3_rigid_mate mate;  // to those before it
  HXL3_transform_3d motion;
};

// Finds places beside the body `start`, which stays: for bodies that are held to it, then for those that are
// held to these. Where dimensions leave a choice of sides and senses, the present ones go first; others
// follow when a later body finds no place.
//
// Moves nothing. The answer is in the order of placing. None when there is no way to place all that is held,
// or when that takes too long to find out.
std::optional<std::vector<HXL3_found_place>> HXL3_find_places(const std::vector<HXL3_mated_body>& bodies,
                                                              int start);
