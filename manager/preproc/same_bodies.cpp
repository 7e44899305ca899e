/*
 * Merges bodies step by step: constraints are grouped by the pair of bodies that they join, and a
 * body whose joint has no motion left gets the other as its parent. Null stands for known geometry
 * and ends a chain of parents. Rounds go on until none merges anything.
 */
#include "preproc/same_bodies.h"

#include <map>
#include <utility>
#include <vector>

#include "linked/linked_bodies.h"
#include "nodes/dimensions/d_node.h"
#include "preproc/joint.h"

HXL3_g_node* HXL3_same_bodies::representative_of(HXL3_g_node* body) const {
  for (auto next = parents_.find(body); next != parents_.end(); next = parents_.find(body))
    body = next->second;
  return body;
}

// Two bodies that have become one may together leave a third one no motion.
HXL3_same_bodies::HXL3_same_bodies(std::span<HXL3_d_node* const> constraints, double size,
                                   const known_bodies& is_known) {
  const auto body_at = [&](HXL3_g_node& end) {
    HXL3_g_node* const body = HXL3_free_body_of(end);
    return body && is_known && is_known(*body) ? nullptr : representative_of(body);
  };
  std::vector<HXL3_d_node*> between;
  for (HXL3_d_node* d : constraints)
    if (HXL3_joins_only_its_ends(*d)) between.push_back(d);
  // If body 3 has one constraint to known geometry and one to body 2, neither pair has enough.
  // Once 2 has become known, the next round finds both under (0, 3).
  for (bool is_any_found = true; is_any_found;) {
    is_any_found = false;
    std::map<std::pair<int, int>, std::vector<HXL3_d_node*>> joints;  // by numbers, for a certain order
    std::map<int, HXL3_g_node*> bodies{{0, nullptr}};
    for (HXL3_d_node* d : between) {
      HXL3_g_node *a = body_at(*d->g_node_1()), *b = body_at(*d->g_node_2());
      if (a == b) continue;
      const auto number = [&bodies](HXL3_g_node* body) {
        const int found = body ? body->number : 0;
        bodies.emplace(found, body);
        return found;
      };
      joints[std::minmax(number(a), number(b))].push_back(d);
    }
    for (const auto& [ends, joining] : joints) {
      // Merges earlier in this round count already. A second body that has a parent by now waits
      // for regrouping, and a body must not become its own parent, or representative_of would
      // never end.
      HXL3_g_node *first = representative_of(bodies[ends.first]), *second = bodies[ends.second];
      if (joining.size() < 2 || representative_of(second) != second || first == second) continue;
      const auto joint = HXL3_find_joint(*second, joining, second->centroid(), size, false);
      if (!joint || !joint->is_empty()) continue;
      parents_[second] = first;
      is_any_found = true;
    }
  }
}
