/*
 * Tests a graph of distances for violations of the triangle inequality, and extracts a violated
 * cycle as the explanation. is_consistent() follows shortest paths from one node after the other
 * and stops at the first violation. find_conflict() uses the same test to skip start nodes without
 * a violation, then searches by cost before length. The sorted edges are pointers into the graph's
 * own list, which must not change during a call.
 */
#include "judge/distance_graph.h"

#include <algorithm>
#include <array>
#include <functional>
#include <limits>
#include <memory_resource>
#include <queue>
#include <tuple>
#include <utility>

#include "foundation/thresholds.h"

namespace {

using edge = HXL3_distance_graph::edge;
using edges_by_node = std::vector<std::vector<const edge*>>;

constexpr double infinite = std::numeric_limits<double>::infinity();

edges_by_node sort_by_start(const HXL3_distance_graph& graph) {
  edges_by_node sorted(graph.node_count);
  for (const edge& each : graph.edges) sorted[each.from].push_back(&each);
  return sorted;
}

// From one node.
struct known_distances {
  // For each node, the exact edge from the start with the greatest least, or null. Of two edges
  // with 3 and 5, the one with 5 stays, as a path violates it sooner.
  std::vector<const edge*> to;
  // Bounds the searches: a path of at least this length can't be shorter than a known distance
  // from the start.
  double longest = 0.0;

  known_distances(std::size_t start, const edges_by_node& edges_from) : to(edges_from.size()) {
    for (const edge* each : edges_from[start]) {
      if (!each->is_exact || (to[each->to] && to[each->to]->least >= each->least)) continue;
      longest = std::max(longest, each->least);
      to[each->to] = each;
    }
  }
};

// By Dijkstra's method. It ends at the first node that is too near.
bool is_any_too_near(std::size_t start, const edges_by_node& edges_from, const known_distances& known) {
  std::array<std::byte, 2000> room;  // enough for about 50 nodes; larger graphs take memory from the heap
  std::pmr::monotonic_buffer_resource memory(room.data(), room.size());
  std::pmr::vector<double> shortest(edges_from.size(), infinite, &memory);
  std::pmr::vector<const edge*> last(edges_from.size(), &memory);
  using reached = std::pair<double, std::size_t>;
  std::priority_queue<reached, std::pmr::vector<reached>, std::greater<>> next{&memory};
  for (next.emplace(shortest[start] = 0.0, start); !next.empty();) {
    const auto [length, here] = next.top();
    next.pop();
    // A node is queued again when a shorter path to it turns up. The longer entry stays in the
    // queue and is skipped here.
    if (length > shortest[here]) continue;
    // If the known distance is at least 5, a path of 2 + 2 = 4 is a violation. So is a single
    // parallel edge of at most 4.
    if (known.to[here] && known.to[here]->least > length) return true;
    // Two straight edges in a row would be a detour within a body, which is never shorter than the
    // direct edge.
    const bool was_straight = last[here] && last[here]->is_straight;
    for (const edge* each : edges_from[here]) {
      const double there = length + each->most;
      // A length that isn't a number ends the path, too.
      if ((was_straight && each->is_straight) || !(there < known.longest && there < shortest[each->to]))
        continue;
      last[each->to] = each;
      next.emplace(shortest[each->to] = there, each->to);
    }
  }
  return false;
}

}  // namespace

int HXL3_distance_graph::edge::cost() const {
  if (!by) return 0;
  // Null entries don't count, but the result is at least one constraint. With none listed and one
  // radius, the cost is 2 * 1 + 1 = 3.
  const auto follows = std::ranges::count_if(by->follows_from, [](const auto* d) { return d != nullptr; });
  return 2 * std::max(1, static_cast<int>(follows)) + int{by->radii[0] != nullptr} +
         int{by->radii[1] != nullptr};
}

bool HXL3_distance_graph::is_consistent() const {
  const edges_by_node edges_from = sort_by_start(*this);
  for (std::size_t start = 0; start < node_count; ++start)
    if (is_any_too_near(start, edges_from, known_distances(start, edges_from))) return false;
  return true;
}

std::vector<edge> HXL3_distance_graph::find_conflict() const {
  struct step {
    std::size_t to;
    const edge* last;
    std::size_t before;
  };
  using reached = std::tuple<int, double, std::size_t>;  // the cost, the length, and the last step
  const edges_by_node edges_from = sort_by_start(*this);
  std::vector<edge> found;
  // The cost, then the length minus the known distance, which is negative. At equal cost, -2 is
  // less than -0.5, so the greater violation wins.
  std::pair best(std::numeric_limits<int>::max(), 0.0);
  for (std::size_t start = 0; start < node_count; ++start) {
    if (!found.empty() && node_count > HXL3_many)
      break;  // of a large graph, the first conflict: bounds the time
    const known_distances known(start, edges_from);
    if (!is_any_too_near(start, edges_from, known)) continue;
    // For each node, the last path that was found, and the shortest of those that were followed.
    std::vector seen(node_count, std::pair(std::numeric_limits<int>::max(), 0.0));
    std::vector shortest(node_count, infinite);
    // The paths form a tree whose steps refer to each other by index, since push_back may move
    // them. Step 0 is the start and has no edge; the walk back ends there.
    std::vector<step> steps{{start, nullptr, 0}};
    std::priority_queue<reached, std::vector<reached>, std::greater<>> next;
    for (next.emplace(0, 0.0, 0); !next.empty();) {
      const auto [cost, length, number] = next.top();
      const std::size_t here = steps[number].to;
      next.pop();
      // The queue is ordered by cost, and no edge has a negative one. Paths of equal cost go on,
      // as they may show a greater violation.
      if (cost > best.first) break;
      // Paths arrive by rising cost, so a later one is of use only if it is shorter. After cost 2
      // with length 9, cost 4 with length 6 is followed, but cost 6 with length 7 isn't.
      if (length >= shortest[here]) continue;
      shortest[here] = length;
      if (const edge* direct = known.to[here]; direct && direct->least > length)
        if (const std::pair now(cost + direct->cost(), length - direct->least); now < best) {
          best = now;
          // The known distance comes first, then the path from its far end back to the start.
          found.assign(1, *direct);
          for (std::size_t past = number; past > 0; past = steps[past].before)
            found.push_back(*steps[past].last);
        }
      const bool was_straight = number > 0 && steps[number].last->is_straight;
      for (const edge* each : edges_from[here]) {
        const std::pair there(cost + each->cost(), length + each->most);
        auto& before = seen[each->to];
        if ((was_straight && each->is_straight) ||
            !(there.second < known.longest && there.second < shortest[each->to]) ||
            (before.first <= there.first && before.second <= there.second))
          continue;
        before = there;
        // steps.size() is the index that the new step gets in the next line, so these two lines
        // must keep their order.
        next.emplace(there.first, there.second, steps.size());
        steps.push_back({each->to, each, number});
      }
    }
  }
  return found;
}
