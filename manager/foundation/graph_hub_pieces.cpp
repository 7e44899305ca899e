#include <algorithm>
#include <utility>

#include "foundation/graph_blocks.h"
#include "foundation/graph_pieces.h"

namespace {

using shape = HXL3_graph_piece::shape;

// Without the hub, a single vertex separates a block from those before it. Whatever has another way to the
// hub goes off there.
class hub_cut {
 public:
  explicit hub_cut(const HXL3_graph& graph)
      : hub_(graph.vertex_count - 1),
        edge_count_(static_cast<int>(graph.edges.size())),
        to_hub_(hub_),
        blocks_(HXL3_find_blocks(graph, hub_)),
        targets_(blocks_.size(), none) {
    for (int edge = 0; const auto& [a, b] : graph.edges) {
      if (a == hub_ || b == hub_) to_hub_[std::min(a, b)].push_back(edge);
      ++edge;
    }
  }

  std::vector<HXL3_graph_piece> run() {
    for (std::size_t i = 0; i < blocks_.size(); ++i) {
      std::vector<int> edges;
      for (const HXL3_graph_arc& arc : blocks_[i].arcs)
        if (arc.leads_on) add_way_to_hub(arc.head, edges);
      const bool is_last = i + 1 == blocks_.size();
      if (is_last) add_way_to_hub(0, edges);
      if (edges.empty() && !is_last) continue;  // its only way to the hub is through its parent
      targets_[i] = static_cast<int>(pieces_.size());
      add_piece(std::move(edges), shape::tight, is_last ? none : blocks_[i].top());
    }
    for (int i = static_cast<int>(blocks_.size()) - 1; i >= 0; --i) {
      if (targets_[i] == none) targets_[i] = targets_[blocks_[i].parent];
      for (const HXL3_graph_arc& arc : blocks_[i].arcs) pieces_[targets_[i]].edges.push_back(arc.edge);
    }
    return std::move(pieces_);
  }

 private:
  static constexpr int none = -1;

  void add_way_to_hub(int vertex, std::vector<int>& edges) {
    std::vector<int>& ways = to_hub_[vertex];
    if (ways.size() > 1) add_piece(std::exchange(ways, {}), shape::bond, vertex);
    edges.insert(edges.end(), ways.begin(), ways.end());
  }

  void add_piece(std::vector<int> edges, shape kind, int end) {
    const int number = static_cast<int>(pieces_.size());
    for (int edge : edges)
      if (edge >= edge_count_) pieces_[edge - edge_count_].parent = number;
    pieces_.push_back({.edges = std::move(edges), .kind = kind});
    if (end == none) return;
    pieces_.back().ends = {end, hub_};
    to_hub_[end].push_back(edge_count_ + number);
  }

  const int hub_, edge_count_;
  std::vector<std::vector<int>> to_hub_;  // from each vertex: an edge, and what stands for pieces
  const std::vector<HXL3_graph_block> blocks_;
  std::vector<int> targets_;  // the pieces into which the blocks go
  std::vector<HXL3_graph_piece> pieces_;
};

}  // namespace

std::vector<HXL3_graph_piece> HXL3_cut_graph_at_hub(const HXL3_graph& graph) { return hub_cut(graph).run(); }
