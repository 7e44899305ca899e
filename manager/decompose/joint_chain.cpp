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

// The shortest way by freedoms (Dijkstra 1959).
class chain_search {
 public:
  chain_search(const HXL3_linked_nodes& linked, const HXL3_v_node& but_for, double size) {
    for (HXL3_v_node* v : linked.constraints) {
      HXL3_d_node* const d = v->as_d_node();
      if (!d || d == &but_for || !d->is_satisfied()) continue;
      HXL3_g_node *const a = HXL3_free_body_of(*d->g_node_1()), *const b = HXL3_free_body_of(*d->g_node_2());
      if (a == b || !HXL3_joint_link{a, b, {}}.find_motions(std::array{d}, {}, size)) continue;
      enter(a, b, *d);
      enter(b, a, *d);
    }
    size_ = size;
  }

  std::vector<HXL3_joint_link> between(HXL3_g_node* from, HXL3_g_node* to) {
    using length = std::pair<int, int>;  // freedoms, and links
    struct step {
      length gone{std::numeric_limits<int>::max(), 0};
      const HXL3_joint_link* by = nullptr;
    };
    std::unordered_map<const HXL3_g_node*, step> reached{{from, {{0, 0}}}};
    std::priority_queue<std::pair<length, HXL3_g_node*>, std::vector<std::pair<length, HXL3_g_node*>>,
                        std::greater<>>
        next;
    for (next.emplace(length(0, 0), from); !next.empty();) {
      const auto [gone, here] = next.top();
      next.pop();
      if (here == to) break;
      if (gone > reached[here].gone) continue;
      for (const HXL3_joint_link& each : links_[here]) {
        const length there(gone.first + each.find_motions(each.constraints, {}, size_)->freedoms(),
                           gone.second + 1);
        step& before = reached[each.to];
        if (there >= before.gone) continue;
        before = {there, &each};
        next.emplace(there, each.to);
      }
    }
    std::vector<HXL3_joint_link> row;
    for (const HXL3_joint_link* by = reached[to].by; by; by = reached[by->from].by) row.push_back(*by);
    std::ranges::reverse(row);
    return row;
  }

 private:
  void enter(HXL3_g_node* from, HXL3_g_node* to, HXL3_d_node& d) {
    std::vector<HXL3_joint_link>& here = links_[from];
    auto found = std::ranges::find(here, to, &HXL3_joint_link::to);
    if (found == here.end()) found = here.insert(found, {from, to, {}});
    found->constraints.push_back(&d);
  }

  double size_;
  std::unordered_map<const HXL3_g_node*, std::vector<HXL3_joint_link>> links_;
};

}  // namespace

std::vector<HXL3_joint_link> HXL3_find_joint_chain(HXL3_v_node& last, const HXL3_linked_nodes& linked,
                                                   double size) {
  HXL3_d_node* const d = last.as_d_node();
  if (!d || !HXL3_joins_only_its_ends(*d)) return {};
  HXL3_g_node *from = HXL3_free_body_of(*d->g_node_1()), *to = HXL3_free_body_of(*d->g_node_2());
  if (from == to) return {};
  if (!to) std::swap(from, to);
  return chain_search(linked, *d, size).between(from, to);
}
