#pragma once

#include <cstddef>
#include <vector>

class HXL3_v_node;
struct HXL3_linked_nodes;

// Constraints by the length of the shortest cycle of the constraint graph that leads through one of them and
// each: what contradicts that one mostly lies on a short cycle.
struct HXL3_shortest_cycles {
  std::vector<HXL3_v_node*> longest_first;  // empty where there is no cycle
  std::size_t on_shortest = 0;              // so many at the end, with those between the same bodies
};
// All known geometry is one node. Cycles may lead through it, or only end there.
HXL3_shortest_cycles HXL3_find_shortest_cycles(HXL3_v_node& one, const HXL3_linked_nodes& linked,
                                               bool through_known);
