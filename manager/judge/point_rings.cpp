#include "judge/point_rings.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <unordered_map>
#include <unordered_set>

#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"

HXL3_ring_kind HXL3_kind_of_ring(const std::vector<HXL3_v_node*>& some) {
  std::unordered_map<const HXL3_g_node*, std::vector<const HXL3_g_node*>> ends_on;  // known geometry is one
  double longest = 0.0, sum = 0.0;
  const auto add = [&](double length) {
    longest = std::max(longest, length);
    sum += length;
  };
  for (HXL3_v_node* v : some) {
    const HXL3_d_node* d = v->as_d_node();
    double value = 0.0;
    if (!d || d->variable_link || !(d->is_dimension(HXL3_COINCIDENT) || d->is_dimension(HXL3_DISTANCE)))
      return HXL3_ring_kind::none;
    d->stated_value(value);
    add(std::abs(value));
    for (HXL3_g_node* end : {d->given_g_node_1(), d->given_g_node_2()}) {
      if (end->type != HXL3_g_node_type::point) return HXL3_ring_kind::none;
      ends_on[HXL3_free_body_of(*end)].push_back(end);
    }
  }
  bool is_whole = true;
  for (const auto& [body, ends] : ends_on) {
    if (ends.size() > 2) return HXL3_ring_kind::none;
    is_whole &= ends.size() == 2;
    if (ends.size() == 2) add(length(ends[1]->geometry->position() - ends[0]->geometry->position()));
  }
  const double rounding = 10.0 * HXL3_current_globals().linear_resolution * static_cast<double>(some.size());
  return is_whole && longest > sum - longest + rounding ? HXL3_ring_kind::open : HXL3_ring_kind::closing;
}

std::vector<HXL3_v_node*> HXL3_find_open_ring(HXL3_basic_g_node& body,
                                              const std::vector<HXL3_v_node*>& constraints) {
  constexpr std::size_t most_ties = 8;  // each is followed through all that hangs together
  struct step {
    HXL3_v_node* by;
    const HXL3_g_node* to;
    int before;
  };
  std::unordered_map<const HXL3_g_node*, std::vector<step>> steps_from;  // known geometry is one
  for (HXL3_v_node* v : constraints) {
    const HXL3_d_node* d = v->as_d_node();
    if (!d || d->given_g_node_1()->type != HXL3_g_node_type::point ||
        d->given_g_node_2()->type != HXL3_g_node_type::point)
      continue;
    const HXL3_g_node *first = HXL3_free_body_of(*d->given_g_node_1()),
                      *second = HXL3_free_body_of(*d->given_g_node_2());
    steps_from[first].push_back({v, second, -1});
    steps_from[second].push_back({v, first, -1});
  }
  const HXL3_g_node* const start = body.as_any_g_node();
  const std::vector<step> ties = steps_from[start];
  for (const step& tie : std::span(ties).first(std::min(ties.size(), most_ties))) {
    std::vector<step> gone{tie};
    std::unordered_set<const HXL3_g_node*> reached{tie.to};
    for (int i = 0; i < std::ssize(gone) && gone[i].to != start; ++i)
      for (const step& next : steps_from[gone[i].to]) {
        if (next.by == gone[i].by || !reached.insert(next.to).second) continue;
        gone.push_back({next.by, next.to, i});
        if (next.to != start) continue;
        std::vector<HXL3_v_node*> ring;
        for (int k = static_cast<int>(gone.size()) - 1; k >= 0; k = gone[k].before)
          ring.push_back(gone[k].by);
        if (HXL3_kind_of_ring(ring) == HXL3_ring_kind::open) return ring;
        break;
      }
  }
  return {};
}
