#include "decompose/coupled_groups.h"

#include <algorithm>
#include <array>
#include <queue>
#include <span>
#include <utility>

#include "decompose/linearised_bodies.h"
#include "foundation/timer.h"

namespace {

constexpr int none = HXL3_body_graph::none;
using half_edge = HXL3_linearised_bodies::half_edge;

// Breadth-first, from the bodies of which placed geometry fixes most.
std::vector<int> find_sequence(const HXL3_linearised_bodies& bodies) {
  std::vector<int> sequence;
  std::vector<char> is_reached(bodies.count());
  const auto reach = [&](int body) {
    if (!std::exchange(is_reached[body], true)) sequence.push_back(body);
  };
  int most_fixed = 1;
  for (const auto& each : bodies.vertices())
    if (each.fixed_through.empty()) most_fixed = std::max(most_fixed, each.fixed.dimension());
  for (int i = 0; i < bodies.count(); ++i)
    if (const auto& at = bodies.vertices()[i]; at.fixed.dimension() == most_fixed && at.fixed_through.empty())
      reach(i);
  std::size_t next = 0;
  for (int first = 0; first < bodies.count(); reach(first++))
    for (; next < sequence.size(); ++next)
      for (const half_edge& each : bodies.vertices()[sequence[next]].edges) reach(each.to);
  return sequence;
}

// A maximum matching of equations and freedoms: each equation is assigned to one of the two bodies that it
// joins, and takes a freedom of it.
class equation_matching {
 public:
  equation_matching(const HXL3_linearised_bodies& bodies, const std::vector<int>& sequence)
      : bodies_(bodies),
        assigned_(2 * bodies.edges().size()),
        is_full_(bodies.count()),
        paths_(bodies.count() + 1) {
    for (const auto& each : bodies.vertices()) freedoms_.push_back(each.freedoms());
    for (const auto& each : bodies.edges()) open_.push_back(each.rank);
    assign_dependent(sequence);
    for (const int body : sequence)
      for (const half_edge& each : bodies.vertices()[body].edges)
        for (int& open = open_[each.edge()]; open > 0 && assign_one(body, each);) --open;
  }

  // The body at this end has to satisfy equations of the edge.
  bool has_assigned(const half_edge& each) const { return assigned_[each.number] > 0; }

 private:
  // A body that can satisfy all its equations wherever its neighbours are isn't coupled, and takes all of
  // them. Then the same may be true of a neighbour. The last body of the sequence comes first.
  void assign_dependent(const std::vector<int>& sequence) {
    std::vector<int> asked(bodies_.count()), position(bodies_.count());
    for (std::size_t i = 0; i < open_.size(); ++i)
      for (const int end : bodies_.edges()[i].ends) asked[end] += open_[i];
    std::priority_queue<std::pair<int, int>> ready;
    const auto consider = [&](int body) {
      if (asked[body] > 0 && asked[body] <= freedoms_[body]) ready.emplace(position[body], body);
    };
    for (int i = 0; i < std::ssize(sequence); ++i) position[sequence[i]] = i;
    for (const int body : sequence) consider(body);
    while (!ready.empty()) {
      const int body = ready.top().second;
      ready.pop();
      if (asked[body] == 0 || !can_satisfy(body, asked[body])) continue;
      for (const half_edge& each : bodies_.vertices()[body].edges) {
        const int count = std::exchange(open_[each.edge()], 0);
        if (count == 0) continue;
        assigned_[each.number] += count;
        freedoms_[body] -= count;
        for (const int end : {body, each.to}) asked[end] -= count;
        consider(each.to);
      }
    }
  }
  // Whether the equations are independent.
  bool can_satisfy(int body, int count) const {
    HXL3_motion_subspace taken = bodies_.vertices()[body].fixed;
    const int before = taken.dimension();
    for (const half_edge& each : bodies_.vertices()[body].edges)
      if (open_[each.edge()] > 0)
        for (const auto& next : bodies_.edges()[each.edge()].equations)
          taken.add(each.end() == 1 ? next.second : next.first);
    return taken.dimension() - before >= count;
  }

  // To the body that comes later in the sequence, if it can.
  bool assign_one(int body, const half_edge& next) {
    for (const auto& [end, number] : {std::pair(next.to, next.opposite()), std::pair(body, next.number)})
      if (freedoms_[end] > 0) {
        --freedoms_[end];
        ++assigned_[number];
        return true;
      }
    const int freed = augment(bodies_.edges()[next.edge()].ends);
    if (freed == none) return false;
    ++assigned_[freed == body ? next.number : next.opposite()];
    return true;
  }

  // A body that could take over an equation.
  struct path {
    int body;
    int taken;  // the half-edge that it is assigned to now
    int from;   // the path that it continues
  };
  // An augmenting path leads to a body with a free freedom. Each body on the path passes an equation on to
  // the next one. Returns the end that has a free freedom then. None if no path exists: then the bodies that
  // were reached stay marked as full.
  int augment(const std::array<int, 2>& ends) {
    int count = 0;
    for (const int body : ends)
      if (!std::exchange(is_full_[body], true))
        paths_[count++] = {body, none, none};  // full, unless a path exists
    for (int from = 0; from < count; ++from)
      for (const half_edge& each : bodies_.vertices()[paths_[from].body].edges) {
        // Without branches: they are unpredictable here, and take longer than the writes.
        const bool is_new = (assigned_[each.number] > 0) & !is_full_[each.to];
        paths_[count] = {each.to, each.number, from};
        count += is_new;
        is_full_[each.to] |= is_new;
        if (!(is_new & (freedoms_[each.to] > 0))) continue;
        for (const path& seen : std::span(paths_).first(count)) is_full_[seen.body] = false;
        return pass_on(paths_[count - 1]);
      }
    return none;
  }
  int pass_on(const path& last) {
    --freedoms_[last.body];
    const path* at = &last;
    for (; at->from != none; at = &paths_[at->from]) {
      --assigned_[at->taken];
      ++assigned_[half_edge{0, at->taken}.opposite()];
    }
    return at->body;
  }

  const HXL3_linearised_bodies& bodies_;
  std::vector<int> open_;      // equations of each edge that aren't assigned
  std::vector<int> assigned_;  // equations of each half-edge
  std::vector<int> freedoms_;  // of each body, without those that equations take
  std::vector<char> is_full_;  // bodies from which no path leads to a free freedom
  std::vector<path> paths_;
};

// The strongly connected components of a graph in which each body depends on the other ends of the equations
// that it has to satisfy (Tarjan 1972). They are placed in the order of the sequence, and so evenly outwards:
// along a chain that runs ahead, residuals would add up until one body of thousands has no place.
class component_search {
 public:
  component_search(const HXL3_linearised_bodies& bodies, const equation_matching& matching)
      : bodies_(bodies),
        matching_(matching),
        index_(bodies.count(), none),
        lowest_(bodies.count()),
        is_on_stack_(bodies.count()) {}

  std::vector<std::vector<int>> run(const std::vector<int>& sequence) {
    std::vector<std::vector<int>> components;
    for (const int first : sequence) {
      if (index_[first] == none) enter(first);
      while (!visits_.empty()) {
        const int body = visits_.back().body;
        if (const int other = next_dependency(visits_.back()); other != none) {
          if (index_[other] == none)
            enter(other);
          else if (is_on_stack_[other])
            lowest_[body] = std::min(lowest_[body], index_[other]);
          continue;
        }
        if (lowest_[body] == index_[body]) components.push_back(take_from_stack(body));
        visits_.pop_back();
        if (visits_.empty()) break;
        int& of_last = lowest_[visits_.back().body];
        of_last = std::min(of_last, lowest_[body]);
      }
    }
    return components;
  }

 private:
  struct visit {
    int body;
    std::size_t next = 0;  // of the bodies through which it is fixed, and then of its edges
  };
  // None after the last one.
  int next_dependency(visit& now) const {
    const HXL3_linearised_bodies::vertex& here = bodies_.vertices()[now.body];
    if (now.next < here.fixed_through.size()) return here.fixed_through[now.next++];
    while (now.next < here.fixed_through.size() + here.edges.size())
      if (const half_edge& each = here.edges[now.next++ - here.fixed_through.size()];
          matching_.has_assigned(each))
        return each.to;
    return none;
  }
  void enter(int body) {
    index_[body] = lowest_[body] = count_++;
    is_on_stack_[body] = true;
    stack_.push_back(body);
    visits_.push_back({body});
  }
  std::vector<int> take_from_stack(int root) {
    const auto first = std::find(stack_.rbegin(), stack_.rend(), root).base() - 1;
    std::vector<int> component(first, stack_.end());
    for (const int each : component) is_on_stack_[each] = false;
    stack_.erase(first, stack_.end());
    return component;
  }

  const HXL3_linearised_bodies& bodies_;
  const equation_matching& matching_;
  std::vector<int> index_, lowest_;
  int count_ = 0;
  std::vector<visit> visits_;
  std::vector<int> stack_;
  std::vector<char> is_on_stack_;
};

}  // namespace

std::vector<std::vector<int>> HXL3_find_coupled_groups(const HXL3_body_graph& graph,
                                                       const std::vector<int>& bodies,
                                                       const std::vector<char>& is_placed, double size) {
  const HXL3_timer timer("HXL3_find_coupled_groups");
  const HXL3_linearised_bodies linearised(graph, bodies, is_placed, size);
  const std::vector<int> sequence = find_sequence(linearised);
  const equation_matching matching(linearised, sequence);
  std::vector<std::vector<int>> groups = component_search(linearised, matching).run(sequence);
  for (std::vector<int>& group : groups)
    for (int& each : group) each = bodies[each];
  return groups;
}
