#pragma once

#include <algorithm>
#include <array>
#include <map>
#include <utility>
#include <vector>

// Finds the rings of four in a graph: two corners that share two neighbours.
//
//   A --- B
//   |     |
//   D --- C
//
// An edge is whatever joins its ends; of several between the same two, the first counts. All rings are found
// in about the time that it takes to look at the edges, also around corners that have very many: the corner
// with the most edges is taken first, and then left out.
template <typename Edge>
class HXL3_ring_graph {
 public:
  using corner = std::pair<int, int>;

  struct ring {
    std::array<corner, 4> corners;
    std::array<Edge, 4> sides;  // from each corner to the next
  };

  void connect(corner a, corner b, Edge edge) {
    if (a == b) return;
    edges_[a].emplace(b, edge);
    edges_[b].emplace(a, edge);
  }

  // What is joined to the one is joined to the other, too.
  void unite(corner from, corner to) {
    if (from == to) return;
    for (const auto& [end, edge] : std::exchange(edges_[from], {})) connect(to, end, edge);
  }

  bool are_connected(corner a, corner b) const {
    const auto edges = edges_.find(a);
    return edges != edges_.end() && edges->second.contains(b);
  }

  std::vector<ring> find_rings() const {
    std::vector<ring> found;
    const std::map<corner, int> turns = order();
    std::vector<corner> corners(turns.size());
    for (const auto& [each, turn] : turns) corners[turn] = each;
    for (const corner& first : corners) add_rings(first, turns, found);
    return found;
  }

 private:
  // Many corners between the same two would make a ring in every pair. They all say the same of those two, so
  // each is only paired with the next few.
  static constexpr int next_few = 4;

  struct way {  // to the opposite corner
    corner by;
    Edge first, second;
  };

  std::map<corner, int> order() const {
    std::vector<std::pair<int, corner>> by_edges;
    for (const auto& [each, edges] : edges_) by_edges.push_back({-static_cast<int>(edges.size()), each});
    std::ranges::sort(by_edges);
    std::map<corner, int> turns;
    for (const auto& [count, each] : by_edges) turns.emplace(each, static_cast<int>(turns.size()));
    return turns;
  }

  void add_rings(const corner& first, const std::map<corner, int>& turns, std::vector<ring>& found) const {
    const auto is_ahead = [&](const corner& other) { return turns.at(other) > turns.at(first); };
    std::map<corner, std::vector<way>> opposite;
    for (const auto& [by, edge1] : edges_.at(first)) {
      if (!is_ahead(by)) continue;
      for (const auto& [last, edge2] : edges_.at(by))
        if (is_ahead(last)) opposite[last].push_back({by, edge1, edge2});
    }
    for (const auto& [last, ways] : opposite)
      for (auto a = ways.begin(); a != ways.end(); ++a)
        for (auto b = a + 1; b != ways.end() && b - a <= next_few; ++b)
          found.push_back({{first, a->by, last, b->by}, {a->first, a->second, b->second, b->first}});
  }

  std::map<corner, std::map<corner, Edge>> edges_;
};
