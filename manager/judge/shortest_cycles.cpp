#include "judge/shortest_cycles.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <tuple>
#include <unordered_map>

#include "linked/linked_nodes.h"
#include "nodes/dimensions/d_node.h"

namespace {

using node = const HXL3_basic_g_node*;

// The nodes that a constraint joins. All known geometry is one node, the null pointer.
std::vector<node> ends_of(HXL3_v_node& v) {
  const std::vector<HXL3_basic_g_node*> nodes = HXL3_nodes_at(v);
  std::vector<node> ends(nodes.begin(), nodes.end());
  if (ends.size() == 1 && v.as_d_node()) ends.push_back(nullptr);
  return ends;
}

bool share_geometry(HXL3_v_node& a, HXL3_v_node& b) {
  const HXL3_d_node *d1 = a.as_d_node(), *d2 = b.as_d_node();
  if (!d1 || !d2) return false;
  const auto ends = {d2->g_node_1(), d2->g_node_2()};
  return std::ranges::count(ends, d1->g_node_1()) + std::ranges::count(ends, d1->g_node_2()) > 0;
}

const HXL3_g_node* known_end_of(HXL3_v_node& v) {
  if (const HXL3_d_node* d = v.as_d_node())
    for (HXL3_g_node* end : {d->g_node_1(), d->g_node_2()})
      if (!HXL3_free_body_of(*end)) return end;
  return nullptr;
}

// For each node, the sum of the lengths of the shortest paths from both ends of the given constraint, which
// is on none of them. A missing path has the length `none`.
std::unordered_map<node, int> find_path_lengths(HXL3_v_node& given, const HXL3_linked_nodes& linked,
                                                bool through_known, int none) {
  std::unordered_map<node, std::vector<node>> neighbours;
  for (HXL3_v_node* v : linked.constraints)
    if (const std::vector<node> ends = ends_of(*v); v != &given)
      for (const node end : ends) std::ranges::copy(ends, std::back_inserter(neighbours[end]));
  std::unordered_map<node, int> lengths;
  for (const node start : ends_of(given)) {
    std::unordered_map<node, int> steps{{start, 0}};
    std::vector<node> reached{start};
    for (std::size_t i = 0; i < reached.size(); ++i)
      if (reached[i] || through_known || i == 0)
        for (const node next : neighbours[reached[i]])
          if (steps.try_emplace(next, steps[reached[i]] + 1).second) reached.push_back(next);
    for (const auto& [end, others] : neighbours) lengths[end] += steps.contains(end) ? steps[end] : none;
  }
  return lengths;
}

}  // namespace

HXL3_shortest_cycles HXL3_find_shortest_cycles(HXL3_v_node& given, const HXL3_linked_nodes& linked,
                                               bool through_known) {
  struct item {
    int length;
    bool is_elsewhere;  // shares no geometry with the given constraint: a conflict on the same geometry is
                        // plainer
    int at_known;  // minus the constraints at the same known geometry: a conflict should name few of these
    HXL3_v_node* v;
  };
  const int none = static_cast<int>(linked.constraints.size()) + 1;
  std::unordered_map<node, int> lengths = find_path_lengths(given, linked, through_known, none);
  std::unordered_map<const HXL3_g_node*, int> at_known;
  for (HXL3_v_node* v : linked.constraints)
    if (const HXL3_g_node* known = known_end_of(*v)) ++at_known[known];
  std::vector<item> sorted;
  int shortest = none;
  for (HXL3_v_node* v : linked.constraints) {
    int length = 0;
    for (const node end : ends_of(*v)) length = std::max(length, lengths[end]);
    const HXL3_g_node* const known = known_end_of(*v);
    sorted.push_back({v == &given ? 0 : length, !share_geometry(*v, given), known ? -at_known[known] : 0, v});
    if (v != &given) shortest = std::min(shortest, length);
  }
  if (shortest >= none) return {};
  std::ranges::stable_sort(sorted, std::greater(), [](const item& each) {
    return std::tuple(each.length, each.is_elsewhere, each.at_known);
  });
  HXL3_shortest_cycles found;
  for (const item& each : sorted) {
    found.longest_first.push_back(each.v);
    found.on_shortest += each.length <= shortest ? 1 : 0;
  }
  return found;
}
