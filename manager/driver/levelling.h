#pragma once

#include <deque>
#include <span>

#include "nodes/g_node.h"

// The levelling of HXL3_basic_g_node::level_from, for the nodes that it comes to.
class HXL3_levelling {
 public:
  struct step {
    HXL3_basic_g_node* node;
    int level;
    HXL3_basic_g_node* origin;
  };

  // What is on the same level goes first, so that a node is rarely reached again by a shorter way.
  void reach_beside(HXL3_basic_g_node& node, int level, HXL3_basic_g_node* origin) {
    ahead_.push_front({&node, level, origin});
  }
  void reach_next(HXL3_basic_g_node& node, int level, HXL3_basic_g_node* origin) {
    ahead_.push_back({&node, level + 1, origin});
  }
  bool take(step& next);

 private:
  std::deque<step> ahead_;
};

// After a levelling: the moved nodes get the highest tags, the first one the highest of all, and so does the
// set of a moved member.
void HXL3_tag_dragged_nodes(std::span<HXL3_g_node* const> nodes);
