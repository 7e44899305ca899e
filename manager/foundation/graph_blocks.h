#pragma once

#include <array>
#include <vector>

// A connected graph over the vertices 0, 1, 2 …, without loops and parallel edges.
struct HXL3_graph {
  int vertex_count = 0;
  std::vector<std::array<int, 2>> edges;
};

// An edge as a depth-first walk has met it: it leads on to a new vertex, or back to an earlier one.
struct HXL3_graph_arc {
  int edge;
  int tail, head;
  bool is_tree_arc;
};

// What no single vertex cuts apart. Each comes before the one on which it hangs, and the last contains vertex
// 0.
struct HXL3_graph_block {
  std::vector<HXL3_graph_arc> arcs;  // in the order of the walk, which entered by the first one

  int top() const { return arcs.front().tail; }  // the vertex where it hangs
};

// Of the part of the graph that can be reached from vertex 0 without the vertices from `vertex_count` on.
std::vector<HXL3_graph_block> HXL3_find_blocks(const HXL3_graph& graph, int vertex_count);
