#pragma once

#include "foundation/heap.h"
#include "nodes/basic_g_node.h"

// Nodes that can be taken out of the graph, the best first. The heap isn't searched when a node leaves the
// list or its measure changes: such an entry is passed over when it comes up.
class HXL3_level_queue {
 public:
  struct entry {
    HXL3_basic_g_node* node;
    double measure;
  };
  using comparison = int (*)(entry, entry);  // positive when the second comes first

  HXL3_level_queue(HXL3_node_lists* graph, comparison compare) : nodes(graph), heap_(compare) {}

  void push(HXL3_basic_g_node& node);
  // The node to take out next, which stays in the list; null when that is empty.
  HXL3_basic_g_node* next();

  HXL3_g_node_list nodes;

 private:
  HXL3_heap<entry> heap_;
};

// By the measure, before the order that the nodes have among themselves.
int HXL3_compare_level_one(HXL3_level_queue::entry a, HXL3_level_queue::entry b);
int HXL3_compare_level_two(HXL3_level_queue::entry a, HXL3_level_queue::entry b);

// What a pass of the resolution loop has found about the unknown nodes.
struct HXL3_level_queues {
  explicit HXL3_level_queues(HXL3_node_lists* graph)
      : large_sets(graph),
        level_zero(graph),
        level_one(graph, HXL3_compare_level_one),
        level_two(graph, HXL3_compare_level_two) {}

  HXL3_g_node_list large_sets;  // aren't looked at before the first two levels are empty
  HXL3_g_node_list level_zero;  // can be taken out at once
  HXL3_level_queue level_one;   // then these, one at a time
  HXL3_level_queue level_two;
};
