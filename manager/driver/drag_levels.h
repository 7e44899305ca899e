#pragma once

#include <deque>
#include <span>

#include "nodes/g_node.h"

// How far each geometry is from what is moved, and what a drag does to the levels of geometry.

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

// After a levelling: the moved nodes get the highest tags, the first one the highest of all.
void HXL3_tag_dragged_nodes(std::span<HXL3_g_node* const> nodes);

// While a drag is solved, free geometry that is dragged counts as fixed.
void HXL3_flip_for_drag(HXL3_g_node& node);
void HXL3_restore_after_drag(HXL3_g_node& node);

// Moves what is solved and hangs on the node. False for a split copy that isn't solved.
bool HXL3_propagate_transform_to_connected(HXL3_g_node& node, const HXL3_transform_3d& transform);
// Whether the node, a dimension on it or its rigid set was not solved.
bool HXL3_has_bad_status(const HXL3_g_node& node);

// --- Geometry whose shape depends on other geometry, among the copies that were split off ---

bool HXL3_dependants_settled(const HXL3_g_node& node);       // all copies
bool HXL3_node_dependants_settled(HXL3_basic_g_node& node);  // and the node itself
void HXL3_collect_dependence_heads(HXL3_g_node& node, HXL3_g_node_list& list);
