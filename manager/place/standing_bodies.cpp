/*
 * Picks the bodies that can be taken as rightly placed, judged by which constraints are met at
 * present. Constraints are summed up per pair of neighbours, a majority vote proposes bodies, and
 * two passes then drop those that clash or are left alone. Known geometry takes part as a null
 * body, which stands throughout.
 */
#include "place/standing_bodies.h"

#include <algorithm>
#include <iterator>
#include <unordered_map>
#include <unordered_set>

#include "nodes/dimensions/d_node.h"

HXL3_linked_bodies HXL3_find_standing_bodies(const HXL3_linked_bodies& linked) {
  // Whether all holds between two; nobody stands for what is known.
  std::unordered_map<const HXL3_g_node*, std::unordered_map<const HXL3_g_node*, bool>> neighbours;
  const auto note = [&](const HXL3_g_node* body, const HXL3_g_node* other, bool is_met) {
    const auto known = neighbours[body].try_emplace(other, true).first;
    // One unmet constraint spoils the pair, however many others hold.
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

  std::unordered_set<const HXL3_g_node*> standing{nullptr};
  for (const auto& [body, around] : neighbours) {
    const auto met = std::ranges::count_if(around, [](const auto& each) { return each.second; });
    // Neighbours count here, not constraints, and half is too few: 2 met of 4 fails, 2 of 3
    // passes.
    if (2 * met > std::ssize(around)) standing.insert(body);
  }
  const auto has_beside = [&](const HXL3_g_node* body, bool is_met) {
    return std::ranges::any_of(neighbours[body], [&](const auto& each) {
      return each.second == is_met && standing.contains(each.first);
    });
  };
  const auto keep = [&](const auto& stays) {
    // Collected before any is erased, so that of two that clash both go.
    std::vector<const HXL3_g_node*> gone;
    std::ranges::copy_if(standing, std::back_inserter(gone),
                         [&](const HXL3_g_node* body) { return body && !stays(body); });
    for (const HXL3_g_node* body : gone) standing.erase(body);
  };
  keep([&](const HXL3_g_node* body) { return !has_beside(body, false); });
  // One pass is enough: pairs are noted both ways, so two that hold each other both stay.
  keep([&](const HXL3_g_node* body) { return has_beside(body, true); });

  const auto stands = [&standing](const HXL3_g_node* body) { return standing.contains(body); };
  HXL3_linked_bodies found{.radii = linked.radii};
  std::ranges::copy_if(linked.bodies, std::back_inserter(found.bodies), stands);
  std::ranges::copy_if(linked.constraints, std::back_inserter(found.constraints),
                       [&](HXL3_d_node* d) { return std::ranges::all_of(HXL3_free_bodies_at(*d), stands); });
  return found;
}
