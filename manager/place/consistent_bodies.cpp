/*
 * Sorts out which bodies already stand where their constraints want them. Each constraint is noted
 * for the bodies it joins, and a strict majority of satisfied neighbours makes a body a candidate.
 * Two removals then thin the candidates out, and the constraints whose free bodies all remain go
 * along with them.
 */
#include "place/consistent_bodies.h"

#include <algorithm>
#include <iterator>
#include <unordered_map>
#include <unordered_set>

#include "nodes/dimensions/d_node.h"

HXL3_linked_bodies HXL3_find_consistent_bodies(const HXL3_linked_bodies& linked) {
  // For each two neighbours, whether all constraints between them are satisfied. Null stands for all known
  // geometry.
  std::unordered_map<const HXL3_g_node*, std::unordered_map<const HXL3_g_node*, bool>> neighbours;
  // One unsatisfied constraint spoils the whole relation, however many others between the two are
  // met.
  const auto note = [&](const HXL3_g_node* body, const HXL3_g_node* other, bool is_met) {
    const auto known = neighbours[body].try_emplace(other, true).first;
    known->second = known->second && is_met;
  };
  for (HXL3_d_node* d : linked.constraints) {
    const HXL3_bodies_there there = HXL3_free_bodies_at(*d);
    const bool is_met = d->is_satisfied();
    for (const HXL3_g_node* body : there) {
      if (there.size() == 1) note(body, nullptr, is_met);
      for (const HXL3_g_node* other : there)
        if (other != body) note(body, other, is_met);
    }
  }

  std::unordered_set<const HXL3_g_node*> consistent{nullptr};
  for (const auto& [body, around] : neighbours) {
    const auto met = std::ranges::count_if(around, [](const auto& each) { return each.second; });
    // Of four neighbours three must be met, since 2 * 2 > 4 fails. Known geometry counts as one
    // neighbour.
    if (2 * met > std::ssize(around)) consistent.insert(body);
  }
  const auto has_consistent_neighbour = [&](const HXL3_g_node* body, bool is_met) {
    return std::ranges::any_of(neighbours[body], [&](const auto& each) {
      return each.second == is_met && consistent.contains(each.first);
    });
  };
  // All bodies are judged before any is removed.
  const auto remove_if = [&](const auto& is_wrong) {
    std::vector<const HXL3_g_node*> wrong;
    std::ranges::copy_if(consistent, std::back_inserter(wrong),
                         [&](const HXL3_g_node* body) { return body && is_wrong(body); });
    for (const HXL3_g_node* body : wrong) consistent.erase(body);
  };
  // Where two candidates contradict each other, both go, as neither can be told to be the right
  // one.
  remove_if([&](const HXL3_g_node* body) { return has_consistent_neighbour(body, false); });
  // One pass is enough: relations count for both ends, so a body removed here was no remaining
  // body's satisfied neighbour.
  remove_if([&](const HXL3_g_node* body) { return !has_consistent_neighbour(body, true); });

  const auto is_consistent = [&](const HXL3_g_node* body) { return consistent.contains(body); };
  HXL3_linked_bodies found{.radii = linked.radii};
  std::ranges::copy_if(linked.bodies, std::back_inserter(found.bodies), is_consistent);
  std::ranges::copy_if(linked.constraints, std::back_inserter(found.constraints), [&](HXL3_d_node* d) {
    return std::ranges::all_of(HXL3_free_bodies_at(*d), is_consistent);
  });
  return found;
}
