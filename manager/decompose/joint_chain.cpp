/*
 * Finds how the two ends of a constraint are already connected through other, satisfied
 * constraints. The bodies form a graph in which null is a single vertex for all known geometry,
 * and constraints between the same two bodies share a link. The search object first collects these
 * links and then runs once over them, from one end to the other. The links of the result follow
 * each other from end to end.
 */
#include "decompose/joint_chain.h"

#include <algorithm>
#include <array>
#include <limits>
#include <queue>
#include <unordered_map>
#include <utility>

#include "linked/linked_bodies.h"
#include "linked/linked_nodes.h"
#include "nodes/dimensions/d_node.h"
#include "preproc/joint.h"

std::optional<HXL3_motion_space> HXL3_joint_link::find_motions(std::span<HXL3_d_node* const> counting,
                                                               const HXL3_vec_3d& centre, double size) const {
  return HXL3_find_joint(moved(), counting, centre, size);
}

namespace {

// The shortest path, in freedoms and then in joints (Dijkstra 1959).
class chain_search {
 public:
  chain_search(const HXL3_linked_nodes& linked, const HXL3_v_node& closing, double size) : size_(size) {
    for (HXL3_v_node* v : linked.constraints) {
      HXL3_d_node* const d = v->as_d_node();
      if (!d || d == &closing || !d->is_satisfied()) continue;
      HXL3_g_node *const a = HXL3_free_body_of(*d->g_node_1()), *const b = HXL3_free_body_of(*d->g_node_2());
      // Comparing the bodies first also rules out two nulls, for which moved() would have no body
      // to return.
      if (a == b || !HXL3_joint_link{a, b, {}}.find_motions(std::array{d}, {}, size)) continue;
      add(a, b, *d);
      add(b, a, *d);
    }
  }

  std::vector<HXL3_joint_link> between(HXL3_g_node* from, HXL3_g_node* to) {
    using cost = std::pair<int, int>;  // freedoms, and joints
    struct reached_body {
      cost away{std::numeric_limits<int>::max(), 0};
      const HXL3_joint_link* by = nullptr;
    };
    std::unordered_map<const HXL3_g_node*, reached_body> reached{{from, {{0, 0}}}};
    using entry = std::pair<cost, HXL3_g_node*>;
    std::priority_queue<entry, std::vector<entry>, std::greater<>> queue;
    for (queue.emplace(cost(0, 0), from); !queue.empty();) {
      const auto [away, here] = queue.top();
      queue.pop();
      if (here == to) break;
      // A body is queued again whenever a cheaper way to it turns up, so outdated entries are
      // skipped here.
      if (away > reached[here].away) continue;
      for (const HXL3_joint_link& each : joints_[here]) {
        // All constraints of a link count together. Costs compare freedoms first: two joints of
        // one freedom each, (2, 2), beat a single one with three, (3, 1).
        const cost next(away.first + each.find_motions(each.constraints, {}, size_)->freedoms(),
                        away.second + 1);
        reached_body& there = reached[each.to];
        if (next >= there.away) continue;
        there = {next, &each};
        queue.emplace(next, each.to);
      }
    }
    std::vector<HXL3_joint_link> chain;
    // The start has no link that leads to it, which ends the walk. Neither has an end that wasn't
    // reached, so the chain is empty then.
    for (const HXL3_joint_link* by = reached[to].by; by; by = reached[by->from].by) chain.push_back(*by);
    std::ranges::reverse(chain);
    return chain;
  }

 private:
  void add(HXL3_g_node* from, HXL3_g_node* to, HXL3_d_node& d) {
    std::vector<HXL3_joint_link>& here = joints_[from];
    auto found = std::ranges::find(here, to, &HXL3_joint_link::to);
    if (found == here.end()) found = here.insert(found, {from, to, {}});
    found->constraints.push_back(&d);
  }

  const double size_;
  std::unordered_map<const HXL3_g_node*, std::vector<HXL3_joint_link>> joints_;
};

}  // namespace

std::vector<HXL3_joint_link> HXL3_find_joint_chain(HXL3_v_node& closing, const HXL3_linked_nodes& linked,
                                                   double size) {
  HXL3_d_node* const d = closing.as_d_node();
  if (!d || !HXL3_joins_only_its_ends(*d)) return {};
  HXL3_g_node *from = HXL3_free_body_of(*d->g_node_1()), *to = HXL3_free_body_of(*d->g_node_2());
  if (from == to) return {};
  // Known geometry comes first, so that the last link leads to a body that can move.
  if (!to) std::swap(from, to);
  return chain_search(linked, *d, size).between(from, to);
}
