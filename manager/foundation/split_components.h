#pragma once

#include <array>
#include <vector>

#include "foundation/graph_blocks.h"

// A split component of a graph (a triconnected component): no two vertices separate it. It is joined to other
// components at separation pairs, each by a virtual edge. It is a triconnected graph, a cycle, or a bond: the
// parallel edges between a separation pair.
struct HXL3_split_component {
  struct virtual_edge {
    std::array<int, 2> pair;  // the lower one first
    int other;                // component
  };
  bool is_bond() const {
    return edges.size() <= 1 && virtual_edges.size() > 1 && virtual_edges[0].pair == virtual_edges[1].pair;
  }

  std::vector<int> edges;
  std::vector<virtual_edge> virtual_edges;
};

// The split components of one block.
std::vector<HXL3_split_component> HXL3_find_split_components(const HXL3_graph_block& block);
