#pragma once

#include "nodes/node_lists.h"

// Replaces small rings of constraints by what they come to.
class HXL3_strip {
 public:
  explicit HXL3_strip(HXL3_node_lists& node_lists) : lists(node_lists) {}

  void strip();  // triangles and diamonds of zero distances, until nothing changes
  void strip_parallel_diamonds();

 private:
  HXL3_node_lists& lists;
};
