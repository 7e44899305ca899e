/*
 * Groups bodies into rings, and finds which constraints share a piece with a given one.
 * tied_bodies reduces the constraints to a graph with one edge for each tied pair, and keeps the
 * ties sorted so that an edge leads back to its constraints. Both functions build this graph anew,
 * take its blocks and collect constraint numbers from the edges; the second also splits one block
 * at pairs of bodies.
 */
#include "foundation/body_rings.h"

#include <algorithm>
#include <array>
#include <numeric>
#include <ranges>
#include <utility>

#include "foundation/graph_blocks.h"
#include "foundation/split_components.h"

namespace {

using ring = HXL3_body_ring;

// An edge from vertex 0 to each part that none leads to.
void join_parts(HXL3_graph& graph) {
  std::vector<int> parts(graph.vertex_count);  // each vertex leads to another one of its part, or is the last
  std::iota(parts.begin(), parts.end(), 0);
  const auto part_of = [&parts](int vertex) {
    while (parts[vertex] != vertex) vertex = parts[vertex] = parts[parts[vertex]];
    return vertex;
  };
  for (const auto& [a, b] : graph.edges) parts[part_of(a)] = part_of(b);
  for (int vertex = 1; vertex < graph.vertex_count; ++vertex)
    if (part_of(vertex) != part_of(0)) {
      // With four bodies and the single tie 1-2, this adds 0-1 and 0-3. Body 2 gets no edge, since
      // the union below has already brought it to the part of 0.
      graph.edges.push_back({0, vertex});
      parts[part_of(vertex)] = part_of(0);
    }
}

// The constraints that tie each two bodies, and these as a graph.
class tied_bodies {
 public:
  tied_bodies(const std::vector<std::vector<int>>& joined, int body_count) : graph{body_count, {}} {
    std::vector<int> around;  // what a constraint joins is in one ring, by whichever ties go round it
    for (int i = 0; i < std::ssize(joined); ++i) {
      around = joined[i];
      std::ranges::sort(around);
      around.erase(std::ranges::unique(around).begin(), around.end());
      for (std::size_t k = 1; k < around.size(); ++k) ties_.push_back({{around[k - 1], around[k]}, i});
      // Closes the cycle. With two bodies it would only repeat their one tie.
      if (around.size() > 2) ties_.push_back({{around.front(), around.back()}, i});
    }
    std::ranges::stable_sort(ties_, {}, &tie::ends);
    // For {1, 2}, {2, 1} and {2, 3}, edge 0 is 1-2 with constraints 0 and 1, and edge 1 is 2-3
    // with constraint 2. The edges from join_parts() come after these and have no ties.
    for (const tie& each : ties_)
      if (graph.edges.empty() || graph.edges.back() != each.ends) graph.edges.push_back(each.ends);
    join_parts(graph);
  }

  struct tie {
    std::array<int, 2> ends;
    int constraint;
  };
  auto ties_of(int edge) const { return std::ranges::equal_range(ties_, graph.edges[edge], {}, &tie::ends); }

  HXL3_graph graph;

 private:
  std::vector<tie> ties_;
};

}  // namespace

std::vector<ring> HXL3_find_body_rings(const std::vector<std::vector<int>>& joined, int body_count) {
  const tied_bodies tied(joined, body_count);
  std::vector<ring> rings;
  std::vector<std::size_t> last_ring(joined.size());  // of each constraint: a symmetry ties three
  for (const HXL3_graph_block& each : HXL3_find_blocks(tied.graph, body_count) | std::views::reverse) {
    ring& found = rings.emplace_back(ring{each.top(), {}, {}});
    for (const HXL3_graph_arc& arc : each.arcs) {
      // Tree arcs lead to each body of the ring once, except the top. The other arcs close cycles
      // between bodies that are already listed.
      if (arc.is_tree_arc) found.bodies.push_back(arc.head);
      for (const tied_bodies::tie& by : tied.ties_of(arc.edge))
        if (std::exchange(last_ring[by.constraint], rings.size()) != rings.size())
          found.constraints.push_back(by.constraint);
    }
  }
  return rings;
}

std::vector<std::vector<int>> HXL3_find_body_split_components(const std::vector<std::vector<int>>& joined,
                                                              int body_count, int constraint) {
  const tied_bodies tied(joined, body_count);
  const auto is_its = [&](int edge) {
    return std::ranges::count(tied.ties_of(edge), constraint, &tied_bodies::tie::constraint) > 0;
  };
  const auto has_it = [&](const HXL3_graph_block& block) {
    return std::ranges::any_of(block.arcs, is_its, &HXL3_graph_arc::edge);
  };
  const std::vector<HXL3_graph_block> blocks = HXL3_find_blocks(tied.graph, body_count);
  const auto block = std::ranges::find_if(blocks, has_it);
  // The answer is empty when the constraint ties no two bodies, or when its block is a single
  // edge.
  if (block == blocks.end() || block->arcs.size() < 3) return {};
  const std::vector<HXL3_split_component> pieces = HXL3_find_split_components(*block);
  const auto own = std::ranges::find_if(
      pieces, [&](const HXL3_split_component& each) { return std::ranges::any_of(each.edges, is_its); });
  std::vector<std::vector<int>> found;
  const auto add = [&](const HXL3_split_component& piece) {
    std::vector<int>& constraints = found.emplace_back();
    const auto add_ties = [&](const HXL3_split_component& from) {
      for (const int edge : from.edges)
        for (const tied_bodies::tie& by : tied.ties_of(edge)) constraints.push_back(by.constraint);
    };
    add_ties(piece);
    for (const HXL3_split_component::virtual_edge& each :
         piece.virtual_edges)  // what ties such a pair is in all that hang on it
      if (pieces[each.other].is_bond()) add_ties(pieces[each.other]);
    // A constraint between three bodies can come from several edges, and unique() drops only equal
    // neighbours, so the numbers are sorted first.
    std::ranges::sort(constraints);
    constraints.erase(std::ranges::unique(constraints).begin(), constraints.end());
  };
  // For example, constraint 0 ties bodies 1 and 2, which are also joined through body 3 by
  // constraints 1 and 2, and through body 4 by 3 and 4. The answer is {0, 1, 2} and {0, 3, 4}.
  if (own->is_bond())
    for (const HXL3_split_component::virtual_edge& each : own->virtual_edges) add(pieces[each.other]);
  else
    add(*own);
  // Pieces of equal size stay in the order in which they were found.
  std::ranges::stable_sort(found, {}, &std::vector<int>::size);
  return found;
}
