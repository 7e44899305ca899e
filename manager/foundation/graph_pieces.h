#pragma once

#include <array>
#include <vector>

// A connected graph over the vertices 0, 1, 2 …, without loops and parallel edges.
struct HXL3_graph {
  int vertex_count = 0;
  std::vector<std::array<int, 2>> edges;
};

// A part of a graph that hangs on the rest at one vertex or at two.
struct HXL3_graph_piece {
  enum class shape {
    bond,     // edges between the same two vertices, or a single one
    polygon,  // a ring
    tight,    // no two vertices cut it apart
  };

  // Numbers of edges. After those of the graph come the edges that stand for pieces which were cut off: that
  // for piece 2 has the number of edges, plus 2. None stands for the rest of the graph.
  std::vector<int> edges;
  shape kind = shape::tight;
  int parent = -1;                  // the piece on which it hangs; the last one hangs on none
  std::array<int, 2> ends{-1, -1};  // where; the second is -1 when a single vertex separates it

  bool hangs_at_two() const { return ends[1] >= 0; }
};

// Cuts the graph wherever one vertex or two separate it. The pieces form a tree, in which each comes before
// its parent. The last one contains vertex 0.
std::vector<HXL3_graph_piece> HXL3_cut_graph(const HXL3_graph& graph);

// Cuts it only where another vertex separates it together with the last one, the hub. Without the hub the
// graph must still be connected. All pieces but bonds count as tight.
std::vector<HXL3_graph_piece> HXL3_cut_graph_at_hub(const HXL3_graph& graph);
