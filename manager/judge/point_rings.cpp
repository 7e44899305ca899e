/*
 * Sorts distances between points by whether their lengths can close to a ring. The stated values
 * are gathered first, with the points they end on for each body; two points of one body add the
 * stretch between them as a further length. At the end the longest is compared with the rest.
 */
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
    // More than two ends on one body make a branch, not a ring.
    if (ends.size() > 2) return HXL3_ring_kind::none;
    is_whole &= ends.size() == 2;
    if (ends.size() == 2) add(length(ends[1]->geometry->position() - ends[0]->geometry->position()));
  }
  const double rounding = 10.0 * HXL3_current_globals().linear_resolution * static_cast<double>(some.size());
  // Lengths 10, 3 and 4 are open, as 10 > 17 - 10, while 10, 6 and 5 close.
  return is_whole && longest > sum - longest + rounding ? HXL3_ring_kind::open : HXL3_ring_kind::closing;
}
