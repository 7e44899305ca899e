#include "foundation/graph_blocks.h"

#include <algorithm>

namespace {

// The edges at each vertex, in one array.
class incidence {
 public:
  incidence(const HXL3_graph& graph, int vertex_count) : first_(vertex_count + 1) {
    const auto for_each_end = [&](auto act) {
      for (int edge = 0; const auto& [a, b] : graph.edges) {
        if (a < vertex_count && b < vertex_count) act(a, edge), act(b, edge);
        ++edge;
      }
    };
    for_each_end([&](int vertex, int) { ++first_[vertex]; });
    for (int sum = 0; int& count : first_) count = sum += count;
    edges_.resize(first_.back());
    for_each_end([&](int vertex, int edge) { edges_[--first_[vertex]] = edge; });
  }

  int first(int vertex) const { return first_[vertex]; }
  int end(int vertex) const { return first_[vertex + 1]; }
  int edge(int position) const { return edges_[position]; }

 private:
  std::vector<int> first_, edges_;
};

// The algorithm of Hopcroft and Tarjan (1973): a tree arc begins a block when no back arc leads from its
// subtree to a vertex before its tail.
class block_search {
 public:
  block_search(const HXL3_graph& graph, int vertex_count)
      : graph_(graph), incidence_(graph, vertex_count), vertices_(vertex_count) {
    edge_stack_.reserve(graph.edges.size());
    for (int v = 0; v < vertex_count; ++v) vertices_[v].next = incidence_.first(v);
  }

  std::vector<HXL3_graph_block> run() {
    enter(0, -1);
    for (int at = 0; at >= 0;) {
      vertex& here = vertices_[at];
      if (here.next == incidence_.end(at)) {
        if (here.father >= 0) leave(at);
        at = here.father;
        continue;
      }
      const int edge = incidence_.edge(here.next++);
      const auto& [a, b] = graph_.edges[edge];
      const int other = a == at ? b : a;
      if (vertices_[other].number == unseen) {
        edge_stack_.push_back({edge, at, other, true});
        enter(other, at);
        at = other;
      } else if (vertices_[other].number < here.number && other != here.father) {
        edge_stack_.push_back({edge, at, other, false});
        here.lowpoint = std::min(here.lowpoint, vertices_[other].number);
      }
    }
    return std::move(blocks_);
  }

 private:
  static constexpr int unseen = -1;

  struct vertex {
    int number = unseen;
    int lowpoint;    // lowest number to which a back arc leads from its subtree
    int father;      // in the spanning tree
    int next;        // position of its next edge
    int first_open;  // position of its tree arc on the edge stack
  };

  void enter(int v, int from) {
    vertices_[v].number = vertices_[v].lowpoint = entered_++;
    vertices_[v].father = from;
    vertices_[v].first_open = static_cast<int>(edge_stack_.size()) - 1;
  }

  void leave(int v) {
    const vertex& left = vertices_[v];
    vertex& before = vertices_[left.father];
    before.lowpoint = std::min(before.lowpoint, left.lowpoint);
    if (left.lowpoint < before.number) return;
    const auto first = edge_stack_.begin() + left.first_open;
    blocks_.push_back({{first, edge_stack_.end()}});
    edge_stack_.erase(first, edge_stack_.end());
  }

  const HXL3_graph& graph_;
  const incidence incidence_;
  std::vector<vertex> vertices_;
  std::vector<HXL3_graph_arc> edge_stack_;
  std::vector<HXL3_graph_block> blocks_;
  int entered_ = 0;
};

}  // namespace

std::vector<HXL3_graph_block> HXL3_find_blocks(const HXL3_graph& graph, int vertex_count) {
  return block_search(graph, vertex_count).run();
}
