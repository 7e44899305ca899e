#include "foundation/body_rings.h"

#include <algorithm>
#include <array>
#include <numeric>
#include <ranges>
#include <utility>

#include "foundation/graph_blocks.h"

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
      graph.edges.push_back({0, vertex});
      parts[part_of(vertex)] = part_of(0);
    }
}

}  // namespace

std::vector<ring> HXL3_find_body_rings(const std::vector<std::vector<int>>& joined, int body_count) {
  struct tie {
    std::array<int, 2> ends;
    int constraint;
  };
  std::vector<tie> ties;
  std::vector<int> around;  // what a constraint joins is in one ring, by whichever ties go round it
  for (int i = 0; i < std::ssize(joined); ++i) {
    around = joined[i];
    std::ranges::sort(around);
    around.erase(std::ranges::unique(around).begin(), around.end());
    for (std::size_t k = 1; k < around.size(); ++k) ties.push_back({{around[k - 1], around[k]}, i});
    if (around.size() > 2) ties.push_back({{around.front(), around.back()}, i});
  }
  std::ranges::stable_sort(ties, {}, &tie::ends);
  HXL3_graph graph{body_count, {}};
  for (const tie& each : ties)
    if (graph.edges.empty() || graph.edges.back() != each.ends) graph.edges.push_back(each.ends);
  join_parts(graph);
  std::vector<ring> rings;
  std::vector<std::size_t> last_ring(joined.size());  // of each constraint: a symmetry ties three
  for (const HXL3_graph_block& each : HXL3_find_blocks(graph, body_count) | std::views::reverse) {
    ring& found = rings.emplace_back(ring{each.top(), {}, {}});
    for (const HXL3_graph_arc& arc : each.arcs) {
      if (arc.leads_on) found.bodies.push_back(arc.head);
      for (const tie& by : std::ranges::equal_range(ties, graph.edges[arc.edge], {}, &tie::ends))
        if (std::exchange(last_ring[by.constraint], rings.size()) != rings.size())
          found.constraints.push_back(by.constraint);
    }
  }
  return rings;
}
