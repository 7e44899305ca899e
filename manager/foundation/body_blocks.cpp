/*
 * Turns the lists of bodies that constraints join into a graph, and groups the constraints by how
 * this graph holds together. In body_graph, links between the same two bodies share one edge, and
 * a lookup by edge gives their constraints back. Extra edges from vertex 0 make the graph
 * connected. One function lists the blocks; the other cuts the block of a given constraint
 * further, at pairs of bodies.
 */
#include "foundation/body_blocks.h"

#include <algorithm>
#include <array>
#include <numeric>
#include <ranges>
#include <utility>

#include "foundation/graph_blocks.h"
#include "foundation/split_components.h"

namespace {

// Joins vertex 0 to each connected component that it isn't in (union-find).
void connect(HXL3_graph& graph) {
  std::vector<int> parents(graph.vertex_count);
  std::iota(parents.begin(), parents.end(), 0);
  const auto find = [&parents](int vertex) {
    while (parents[vertex] != vertex) vertex = parents[vertex] = parents[parents[vertex]];
    return vertex;
  };
  for (const auto& [a, b] : graph.edges) parents[find(a)] = find(b);
  for (int vertex = 1; vertex < graph.vertex_count; ++vertex)
    if (find(vertex) != find(0)) {
      // One edge for each component is enough: a second could close a cycle through vertex 0 and
      // merge blocks. With three bodies and no constraints, the edges are 0-1 and 0-2.
      graph.edges.push_back({0, vertex});
      parents[find(vertex)] = find(0);
    }
}

// The graph of bodies, with the constraints of each edge.
class body_graph {
 public:
  body_graph(const std::vector<std::vector<int>>& joined, int body_count) : graph{body_count, {}} {
    std::vector<int> bodies;  // a constraint between several bodies is a cycle, which lies in one block
    for (int i = 0; i < std::ssize(joined); ++i) {
      bodies = joined[i];
      std::ranges::sort(bodies);
      // A body listed twice would otherwise be linked to itself. {5, 2, 5, 3} becomes 2, 3, 5 with
      // the links 2-3, 3-5 and 2-5; a single body gives no link.
      bodies.erase(std::ranges::unique(bodies).begin(), bodies.end());
      for (std::size_t k = 1; k < bodies.size(); ++k) links_.push_back({{bodies[k - 1], bodies[k]}, i});
      if (bodies.size() > 2) links_.push_back({{bodies.front(), bodies.back()}, i});
    }
    // Brings the links of a pair together, as the comparison with the last edge below and the
    // binary search in links_of() need it.
    std::ranges::stable_sort(links_, {}, &link::bodies);
    for (const link& each : links_)
      if (graph.edges.empty() || graph.edges.back() != each.bodies) graph.edges.push_back(each.bodies);
    connect(graph);
  }

  struct link {
    std::array<int, 2> bodies;
    int constraint;
  };
  // Empty for an edge that connect() added, as no link joins bodies of separate components.
  auto links_of(int edge) const {
    return std::ranges::equal_range(links_, graph.edges[edge], {}, &link::bodies);
  }

  HXL3_graph graph;

 private:
  std::vector<link> links_;
};

}  // namespace

std::vector<HXL3_body_block> HXL3_find_body_blocks(const std::vector<std::vector<int>>& joined,
                                                   int body_count) {
  const body_graph bodies(joined, body_count);
  std::vector<HXL3_body_block> blocks;
  std::vector<std::size_t> last_block(joined.size());  // of each constraint, which may have several edges
  for (const HXL3_graph_block& each : HXL3_find_blocks(bodies.graph, body_count) | std::views::reverse) {
    HXL3_body_block& found = blocks.emplace_back(HXL3_body_block{each.cut_vertex(), {}, {}});
    for (const HXL3_graph_arc& arc : each.arcs) {
      if (arc.is_tree_arc) found.bodies.push_back(arc.head);
      // Block numbers start at 1, so the initial 0 means none yet. A constraint on bodies 1, 2 and
      // 3 has three edges in its block, but only the first finds a different number and adds it.
      for (const body_graph::link& by : bodies.links_of(arc.edge))
        if (std::exchange(last_block[by.constraint], blocks.size()) != blocks.size())
          found.constraints.push_back(by.constraint);
    }
  }
  return blocks;
}

std::vector<std::vector<int>> HXL3_find_body_split_components(const std::vector<std::vector<int>>& joined,
                                                              int body_count, int constraint) {
  const body_graph bodies(joined, body_count);
  const auto has_constraint = [&](int edge) {
    return std::ranges::count(bodies.links_of(edge), constraint, &body_graph::link::constraint) > 0;
  };
  const auto is_own_block = [&](const HXL3_graph_block& block) {
    return std::ranges::any_of(block.arcs, has_constraint, &HXL3_graph_arc::edge);
  };
  const std::vector<HXL3_graph_block> blocks = HXL3_find_blocks(bodies.graph, body_count);
  const auto block = std::ranges::find_if(blocks, is_own_block);
  // Each pair of bodies is one edge, so a block has one arc or at least three, and a single arc
  // can't be split. A constraint within one body has no edge and ends here too.
  if (block == blocks.end() || block->arcs.size() < 3) return {};
  const std::vector<HXL3_split_component> components = HXL3_find_split_components(*block);
  const auto own = std::ranges::find_if(components, [&](const HXL3_split_component& each) {
    return std::ranges::any_of(each.edges, has_constraint);
  });
  std::vector<std::vector<int>> found;
  const auto add = [&](const HXL3_split_component& component) {
    std::vector<int>& constraints = found.emplace_back();
    const auto add_edges = [&](const HXL3_split_component& from) {
      for (const int edge : from.edges)
        for (const body_graph::link& by : bodies.links_of(edge)) constraints.push_back(by.constraint);
    };
    add_edges(component);
    // The constraints between a separation pair belong to all components at it.
    for (const HXL3_split_component::virtual_edge& each : component.virtual_edges)
      if (components[each.other].is_bond()) add_edges(components[each.other]);
    std::ranges::sort(constraints);
    constraints.erase(std::ranges::unique(constraints).begin(), constraints.end());
  };
  // A bond has only the edges between its two bodies, so its neighbours are answered instead, and
  // add() puts the constraints of the bond into each of them.
  if (own->is_bond())
    for (const HXL3_split_component::virtual_edge& each : own->virtual_edges) add(components[each.other]);
  else
    add(*own);
  std::ranges::stable_sort(found, {}, &std::vector<int>::size);
  return found;
}
