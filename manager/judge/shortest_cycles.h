#pragma once

#include <cstddef>
#include <vector>

class HXL3_v_node;
struct HXL3_linked_nodes;

// Constraints in the order of the shortest cycle of the constraint graph that joins each of them with a given
// one. Constraints that contradict the given one mostly lie on a short cycle.
struct HXL3_shortest_cycles {
  std::vector<HXL3_v_node*> longest_first;  // empty if there is no cycle
  std::size_t on_shortest = 0;              // number of constraints at the end that lie on a shortest cycle
};
// All known geometry is one node of the graph. Cycles may lead through it, or only begin and end there.
HXL3_shortest_cycles HXL3_find_shortest_cycles(HXL3_v_node& given, const HXL3_linked_nodes& linked,
                                               bool through_known);
