/*
 * Compares the fast search for split components with a slow one that follows the definition
 * literally, on a thousand random graphs. Each graph is cut into blocks, and each block of three
 * or more arcs goes both to HXL3_find_split_components and to the class definition. Both results
 * are brought to the same form, the set of real edges and the number of virtual ones for each
 * component, so that neither order nor the names of virtual edges matter. A last test asks for the
 * components of a framework of bars that contain a given bar.
 */
#include "foundation/split_components.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <random>
#include <set>
#include <utility>

#include "foundation/body_blocks.h"

namespace {

// Split components by their definition: as long as a separation pair divides the edges into two parts of at
// least two edges, the graph is split there. Both parts get a virtual edge between the pair.
class definition {
 public:
  // An edge between the vertices a and b. Names below real_ are positions in the input, so the
  // caller has to number the edges from 0 without gaps. Higher names are virtual edges, and the
  // two edges made by one split share a name.
  struct edge {
    int a, b, name;
  };
  using part = std::vector<edge>;

  explicit definition(part whole) : next_(static_cast<int>(whole.size())), real_(next_) {
    split(std::move(whole));
  }

  // The edges of each component, and the number of its virtual edges.
  std::multiset<std::pair<std::set<int>, int>> found() {
    // A merge erases a part and makes the indices stale, so the search starts again after each
    // one, until a full pass finds nothing. A square is first split into two triangles with a
    // common virtual edge, and merging gives back one polygon of four real edges.
    for (bool has_merged = true; std::exchange(has_merged, false);)
      for (std::size_t i = 0; i < parts_.size() && !has_merged; ++i)
        for (std::size_t k = 0; k < i && !has_merged; ++k) has_merged = merge(i, k);
    // Two components without real edges and with equally many virtual ones look the same here, and
    // both must be counted.
    std::multiset<std::pair<std::set<int>, int>> all;
    for (const part& each : parts_) {
      std::pair<std::set<int>, int> one;
      for (const edge& e : each) e.name < real_ ? void(one.first.insert(e.name)) : void(++one.second);
      all.insert(one);
    }
    return all;
  }

 private:
  static std::set<int> ends_of(const part& some) {
    std::set<int> ends;
    for (const edge& e : some) ends.insert({e.a, e.b});
    return ends;
  }
  // Tries each pair of vertices, splits at the first that divides the edges and goes on with both
  // halves. A part that no pair divides is final. Each half gets at least two edges and a virtual
  // one, so it has fewer edges than the whole, and the recursion ends.
  void split(part some) {
    const std::set<int> ends = ends_of(some);
    for (const int a : ends)
      for (const int b : ends) {
        if (a >= b) continue;
        // Vertices get the same group if a path connects them that avoids a and b. At first each
        // vertex is a group of its own.
        std::map<int, int> group;
        for (const int v : ends) group[v] = v;
        // The arguments are copies on purpose: references into the map would change while the loop
        // relabels the groups.
        const auto merge_groups = [&](int from, int to) {
          for (auto& [v, g] : group)
            if (g == from) g = to;
        };
        for (const edge& e : some)
          if (e.a != a && e.a != b && e.b != a && e.b != b) merge_groups(group[e.a], group[e.b]);
        std::map<int, part> classes;
        for (const edge& e : some) {
          const bool at_a = e.a == a || e.a == b, at_b = e.b == a || e.b == b;
          // An edge that joins a and b directly is a class of its own, with a negative key that no
          // vertex has: name 0 gives -1, name 4 gives -5. Another edge belongs to the group of an
          // end that is not in the pair.
          classes[at_a && at_b ? -1 - e.name : group[at_a ? e.b : e.a]].push_back(e);
        }
        part first, second;
        for (const auto& [key, own] : classes) {
          // Classes stay whole. They fill the first part until it has two edges, and the rest goes
          // to the second. Sizes 1, 3, 1 give 4 and 1, which the next step turns into 3 and 2.
          part& to = first.size() < 2 ? first : second;
          to.insert(to.end(), own.begin(), own.end());
        }
        if (second.size() == 1 &&
            classes.size() > 2) {  // the largest class alone is the other way to divide them
          const auto largest =
              std::ranges::max_element(classes, {}, [](const auto& each) { return each.second.size(); });
          first = largest->second;
          second.clear();
          for (const auto& [key, own] : classes)
            if (key != largest->first) second.insert(second.end(), own.begin(), own.end());
        }
        // Three parallel edges end here, as they can be divided into 2 and 1 at best.
        if (first.size() < 2 || second.size() < 2) continue;
        first.push_back({a, b, next_});
        // The counter advances after the second use, so both halves carry the same name, by which
        // merge() finds them again.
        second.push_back({a, b, next_++});
        split(std::move(first));
        split(std::move(second));
        return;
      }
    parts_.push_back(std::move(some));
  }
  // Joins two parts with a common virtual edge if both are bundles of parallel edges or both are
  // polygons, and drops that edge from the result. Needs k < i, so that erasing part i leaves the
  // index k valid.
  bool merge(std::size_t i, std::size_t k) {
    for (const edge& e : parts_[i])
      for (const edge& f : parts_[k]) {
        if (e.name != f.name) continue;
        const auto kind = [](const part& some) {
          const std::size_t ends = ends_of(some).size();
          // A part with two vertices is a bundle. One with as many vertices as edges is a polygon,
          // because the parts come from a block. Others get 0 and are never merged.
          return ends == 2 ? 1 : ends == some.size() ? 2 : 0;
        };
        if (kind(parts_[i]) != kind(parts_[k]) || kind(parts_[i]) == 0) return false;
        const int name = e.name;
        parts_[k].insert(parts_[k].end(), parts_[i].begin(), parts_[i].end());
        std::erase_if(parts_[k], [name](const edge& each) { return each.name == name; });
        parts_.erase(parts_.begin() + static_cast<std::ptrdiff_t>(i));
        return true;
      }
    return false;
  }

  std::vector<part> parts_;
  int next_;
  // Is initialized from next_ and so has to be declared after it.
  const int real_;
};

// Makes a simple graph of 3 to 10 vertices from 3 to 20 attempts at an edge. Loops are dropped and
// repeated edges fall together in the set. The graph may be disconnected, so it has to be cut into
// blocks before use.
HXL3_graph any_graph(std::mt19937& random) {
  HXL3_graph graph{3 + static_cast<int>(random() % 8), {}};
  std::set<std::array<int, 2>> edges;
  for (auto i = 3 + random() % 18; i > 0; --i) {
    const auto any = [&] { return static_cast<int>(random() % static_cast<unsigned>(graph.vertex_count)); };
    const int a = any(), b = any();
    if (a != b) edges.insert({std::min(a, b), std::max(a, b)});
  }
  graph.edges.assign(edges.begin(), edges.end());
  // The set has sorted the edges, and the search should not see them just in that order.
  std::ranges::shuffle(graph.edges, random);
  return graph;
}

}  // namespace

TEST(split_components, agree_with_their_definition) {
  std::mt19937 random(1);
  for (int i = 0; i < 1000; ++i) {
    const HXL3_graph graph = any_graph(random);
    for (const HXL3_graph_block& block : HXL3_find_blocks(graph, graph.vertex_count)) {
      if (block.arcs.size() < 3) continue;
      definition::part whole;
      for (const HXL3_graph_arc& arc : block.arcs)
        whole.push_back({arc.tail, arc.head, static_cast<int>(whole.size())});
      // Maps the edge numbers of the graph to positions in the block, the same names that the
      // edges in whole have.
      std::map<int, int> names;
      for (const HXL3_graph_arc& arc : block.arcs) names.emplace(arc.edge, static_cast<int>(names.size()));
      std::multiset<std::pair<std::set<int>, int>> components;
      for (const HXL3_split_component& component : HXL3_find_split_components(block)) {
        std::set<int> edges;
        for (const int edge : component.edges) edges.insert(names.at(edge));
        components.emplace(std::move(edges), static_cast<int>(component.virtual_edges.size()));
      }
      ASSERT_EQ(components, definition(whole).found()) << "graph " << i;
    }
  }
}

// A tetrahedron of bars with the corners 1 2 3 4, and another one with a point on top, 3 4 5 6 7. They share
// two corners and the bar between them.
TEST(body_split_components, are_joined_at_separation_pairs) {
  const std::vector<std::vector<int>> bars{{1, 2}, {1, 3}, {1, 4}, {2, 3}, {2, 4}, {3, 4}, {3, 5},
                                           {3, 6}, {4, 5}, {4, 6}, {5, 6}, {4, 7}, {5, 7}, {6, 7}};
  using components = std::vector<std::vector<int>>;
  // Bar 5 joins the shared corners 3 and 4 and is in both lists, so asking for it gives both
  // components. Bars 0 and 10 lie in one each. The 8 is one more than the highest corner.
  const std::vector<int> first{0, 1, 2, 3, 4, 5}, second{5, 6, 7, 8, 9, 10, 11, 12, 13};
  EXPECT_EQ(HXL3_find_body_split_components(bars, 8, 0), components{first});
  EXPECT_EQ(HXL3_find_body_split_components(bars, 8, 10), components{second});
  EXPECT_EQ(HXL3_find_body_split_components(bars, 8, 5), (components{first, second}));
}
