#pragma once

#include <array>
#include <vector>

#include "foundation/graph_blocks.h"

// A split component of a graph: what no two vertices cut apart (a triconnected component). It joins others at
// separation pairs alone, each by a virtual edge. Edges that follow each other round a ring are one
// component, and so are all that hang on one pair, a bond.
struct HXL3_split_component {
  struct virtual_edge {
    std::array<int, 2> pair;  // the lower one first
    int other;                // piece
  };
  bool is_bond() const {
    return edges.size() <= 1 && virtual_edges.size() > 1 && virtual_edges[0].pair == virtual_edges[1].pair;
  }

  std::vector<int> edges;
  std::vector<virtual_edge> virtual_edges;
};

// Of the edges of one block.
std::vector<HXL3_split_component> HXL3_find_split_components(const HXL3_graph_block& block);
