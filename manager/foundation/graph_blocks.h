#pragma once

#include <array>
#include <vector>

// A connected graph with the vertices 0, 1, 2 …, without loops and parallel edges.
struct HXL3_graph {
  int vertex_count = 0;
  std::vector<std::array<int, 2>> edges;
};

// An edge as directed by a depth-first search: a tree arc to a new vertex, or a back arc to an earlier one.
struct HXL3_graph_arc {
  int edge;
  int tail, head;
  bool is_tree_arc;
};

// A block (biconnected component): no single vertex separates it. Each block comes before the one that
// contains its cut vertex, and the last one contains vertex 0.
struct HXL3_graph_block {
  std::vector<HXL3_graph_arc> arcs;  // in the order of the search, which entered by the first one

  int cut_vertex() const { return arcs.front().tail; }
};

// The blocks of the subgraph of the first `vertex_count` vertices, as far as it is connected to vertex 0.
std::vector<HXL3_graph_block> HXL3_find_blocks(const HXL3_graph& graph, int vertex_count);
