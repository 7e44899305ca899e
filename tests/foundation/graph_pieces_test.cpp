/*
 * Cuts random graphs into pieces and verifies the properties of the pieces by brute force instead
 * of comparing them with stored results. The generator makes small connected graphs, and
 * piece_check rebuilds the edges of each piece, with one edge in place of each neighbour that
 * hangs at two vertices. It then removes vertices and counts the parts that remain. With a hub,
 * only cuts by the hub and one other vertex matter, so that check is weaker. A long chain finally
 * tests sheer size.
 */
#include "foundation/graph_pieces.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>
#include <random>
#include <set>

// The pieces of a graph are known by what they are: what is between two vertices, in a ring, or cut apart by
// no two vertices, where no two rings and no two bundles of parallel edges touch. Only one set of pieces is
// so.

namespace {

using shape = HXL3_graph_piece::shape;
using ends = std::array<int, 2>;

// How many parts the edges fall into when these vertices are gone.
int part_count(const std::vector<ends>& edges, const std::set<int>& gone, int vertex_count) {
  // A forest in which a root is its own parent. Vertices that are gone or have no edge stay at -1
  // and aren't counted.
  std::vector<int> part(vertex_count, -1);
  const auto root = [&](int v) {
    while (part[v] != v) v = part[v];
    return v;
  };
  // This pass has to finish before edges are merged, because root() would follow a -1 out of the
  // array. For the path 0-1-2 without 1, both 0 and 2 become roots and the count is 2.
  for (const auto& edge : edges)
    for (int v : edge)
      if (!gone.contains(v)) part[v] = v;
  for (const auto& [a, b] : edges)
    if (!gone.contains(a) && !gone.contains(b)) part[root(a)] = root(b);
  int count = 0;
  for (int v = 0; v < vertex_count; ++v) count += part[v] == v;
  return count;
}

HXL3_graph random_graph(std::mt19937& random, int vertex_count, int extra_edges) {
  std::set<ends> edges;
  const auto below = [&](int n) { return static_cast<int>(random() % n); };
  // Linking each vertex to a lower one makes the graph connected. Edges are stored as {lower,
  // higher}, so the set drops repeats.
  for (int v = 1; v < vertex_count; ++v) edges.insert({below(v), v});
  for (int i = 0; i < extra_edges; ++i)
    if (const int b = 1 + below(vertex_count - 1), a = below(b); a != b) edges.insert({a, b});
  HXL3_graph graph{vertex_count, {edges.begin(), edges.end()}};
  std::ranges::shuffle(graph.edges, random);
  for (ends& edge : graph.edges)
    if (random() % 2) std::swap(edge[0], edge[1]);
  return graph;
}

class piece_check {
 public:
  piece_check(const HXL3_graph& graph, const std::vector<HXL3_graph_piece>& pieces, int hub = -1)
      : graph_(graph), pieces_(pieces), hub_(hub) {}

  void run() {
    // Indices past the graph's edges stand for pieces: with 5 edges, index 7 is piece 2.
    std::vector<int> uses(graph_.edges.size() + pieces_.size());
    for (int i = 0; i < static_cast<int>(pieces_.size()); ++i) {
      const HXL3_graph_piece& piece = pieces_[i];
      for (int edge : piece.edges) {
        ++uses[edge];
        if (const int other = edge - edge_count(); other >= 0) {
          EXPECT_EQ(pieces_[other].parent, i);
          EXPECT_FALSE(piece.kind != shape::tight && piece.kind == pieces_[other].kind);
        }
      }
      // Parents come after their children and the last piece is the root, so the links can't form
      // a cycle.
      if (i + 1 == static_cast<int>(pieces_.size()))
        EXPECT_EQ(piece.parent, -1);
      else
        EXPECT_GT(piece.parent, i);
      check_shape(piece);
      if (piece.parent >= 0) check_ends(piece);
    }
    for (std::size_t edge = 0; edge < uses.size(); ++edge) {
      // Each edge of the graph belongs to exactly one piece. A piece that hangs at two vertices
      // appears once, as an edge of its parent; the others appear nowhere.
      const bool is_expected =
          edge < graph_.edges.size() || pieces_[edge - graph_.edges.size()].hangs_at_two();
      EXPECT_EQ(uses[edge], is_expected);
    }
  }

 private:
  int edge_count() const { return static_cast<int>(graph_.edges.size()); }

  std::vector<ends> edges_of(const HXL3_graph_piece& piece) const {
    std::vector<ends> edges;
    for (int edge : piece.edges)
      edges.push_back(edge < edge_count() ? graph_.edges[edge] : pieces_[edge - edge_count()].ends);
    if (piece.hangs_at_two()) edges.push_back(piece.ends);
    // Sorted ends make parallel edges equal, whichever way they were given.
    for (ends& edge : edges) std::ranges::sort(edge);
    return edges;
  }

  void check_shape(const HXL3_graph_piece& piece) const {
    const std::vector<ends> edges = edges_of(piece);
    const std::set<ends> different(edges.begin(), edges.end());
    std::set<int> vertices;
    for (const ends& edge : edges) vertices.insert(edge.begin(), edge.end());
    if (piece.kind == shape::bond) {
      EXPECT_EQ(different.size(), 1U);
      // A single edge is a bridge. Two parallel edges would only pass a connection through, so a
      // real bundle has at least three.
      EXPECT_TRUE(edges.size() == 1 || edges.size() > 2);
      return;
    }
    EXPECT_EQ(different.size(), edges.size());
    EXPECT_GE(vertices.size(), piece.kind == shape::polygon || hub_ >= 0 ? 3U : 4U);
    EXPECT_TRUE(piece.kind == shape::tight || vertices.size() == edges.size());
    if (hub_ >= 0) {
      for (int v : vertices) EXPECT_LE(v == hub_ ? 0 : ways_to_hub(edges, v), 1);
      return;
    }
    // With a == b a single vertex is removed, which no piece here may fall apart from; as many
    // edges as vertices then make a ring. Only tight pieces must also withstand the loss of two.
    for (int a : vertices)
      for (int b : vertices)
        if (a == b || piece.kind == shape::tight) {
          EXPECT_EQ(part_count(edges, {a, b}, graph_.vertex_count), 1);
        }
  }

  // How many of the parts into which the edges fall without this vertex and the hub lead to the hub.
  int ways_to_hub(const std::vector<ends>& edges, int vertex) const {
    // Removing the hub replaces its part by the parts that led to it. If 2 parts remain without
    // the vertex and 3 without both, then 3 + 1 - 2 = 2 of them led to the hub, and the pair
    // separates the piece.
    return part_count(edges, {vertex, hub_}, graph_.vertex_count) + 1 -
           part_count(edges, {vertex}, graph_.vertex_count);
  }

  // The piece meets its parent there, and what hangs at one vertex falls off without it.
  void check_ends(const HXL3_graph_piece& piece) const {
    for (int end : piece.ends) {
      // A piece that hangs at one vertex has it in ends[0]; a negative end is unused.
      if (end < 0) continue;
      for (const HXL3_graph_piece* side : {&piece, &pieces_[piece.parent]})
        EXPECT_TRUE(std::ranges::any_of(
            edges_of(*side), [&](const ends& edge) { return std::ranges::find(edge, end) != edge.end(); }));
    }
    if (piece.hangs_at_two()) return;
    EXPECT_GT(part_count(graph_.edges, {piece.ends[0]}, graph_.vertex_count), 1);
  }

  // Both references must outlive run(). The tests pass a temporary vector of pieces, which lasts
  // only to the end of the statement, so they call run() in that same statement.
  const HXL3_graph& graph_;
  const std::vector<HXL3_graph_piece>& pieces_;
  const int hub_;
};

}  // namespace

TEST(graph_pieces, cut_random_graphs_wherever_one_vertex_or_two_separate_them) {
  std::mt19937 random(1);
  for (int trial = 0; trial < 4000 && !testing::Test::HasFailure(); ++trial) {
    const int vertex_count = 2 + static_cast<int>(random() % 9);
    const HXL3_graph graph = random_graph(random, vertex_count, static_cast<int>(random() % 16));
    SCOPED_TRACE(trial);
    piece_check(graph, HXL3_cut_graph(graph)).run();
  }
}

TEST(graph_pieces, cut_random_graphs_where_another_vertex_and_the_hub_separate_them) {
  std::mt19937 random(2);
  for (int trial = 0; trial < 4000 && !testing::Test::HasFailure(); ++trial) {
    const int hub = 2 + static_cast<int>(random() % 9);
    HXL3_graph graph = random_graph(random, hub, static_cast<int>(random() % 10));
    ++graph.vertex_count;
    // Vertex 0 is always linked to the hub, which keeps the whole graph connected.
    for (int v = 0; v < hub; ++v)
      if (v == 0 || random() % 2) graph.edges.push_back({v, hub});
    SCOPED_TRACE(trial);
    piece_check(graph, HXL3_cut_graph_at_hub(graph), hub).run();
  }
}

TEST(graph_pieces, follow_a_chain_of_any_length) {
  // Long enough that recursion by one level per vertex could exhaust the call stack. Each of the
  // 99,999 edges is a bridge and thus its own piece, until the closing edge turns them all into
  // one ring.
  HXL3_graph chain{100'000, {}};
  for (int v = 1; v < chain.vertex_count; ++v) chain.edges.push_back({v - 1, v});
  EXPECT_EQ(HXL3_cut_graph(chain).size(), chain.edges.size());
  chain.edges.push_back({0, chain.vertex_count - 1});
  EXPECT_EQ(HXL3_cut_graph(chain).size(), 1U);
}
