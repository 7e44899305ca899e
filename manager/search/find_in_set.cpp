#include "search/find_in_set.h"

#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"
#include "search/reached_nodes.h"

// --- By constraints that lead into the set ---

HXL3_g_node* HXL3_find_identical_in_set(HXL3_g_node& node, const HXL3_set_g_node& set) {
  const auto crosses = [](const HXL3_h_node& half) {
    return half.partner()->is_open() && half.d_node().makes_identical();
  };
  for (HXL3_g_node& reached : HXL3_reached_nodes(node, crosses, HXL3_h_state::open))
    if (reached.rigid_set() == &set) return &reached;
  return nullptr;
}

// --- By what the set knows about its members ---

namespace {

template <typename Fits>
const HXL3_parallel_class* find_direction(const HXL3_set_g_node& set, Fits fits) {
  for (const HXL3_parallel_class& parallels : set.local_relations.parallel.classes)
    if (HXL3_g_node* shown_by = parallels.representative(); shown_by && fits(*shown_by)) return &parallels;
  return nullptr;
}

}  // namespace

HXL3_g_node* HXL3_find_member_with_relation(const HXL3_set_g_node& set, const HXL3_g_node& parallel_to) {
  return HXL3_find_member_matching(set, [&](HXL3_g_node& node) { return node.is_parallel(parallel_to); });
}

HXL3_g_node* HXL3_find_member_matching(const HXL3_set_g_node& set,
                                       const std::function<bool(HXL3_g_node&)>& has_wanted_direction) {
  if (const HXL3_parallel_class* parallels = find_direction(set, has_wanted_direction))
    for (const HXL3_parallel_node& member : parallels->members)
      if (member.g_node().is_in_rigid_set()) return &member.g_node();
  return nullptr;
}

HXL3_g_node* HXL3_find_parallel_member(const HXL3_set_g_node& set, const HXL3_dir_3d& direction) {
  const auto* parallels = find_direction(
      set, [&](const HXL3_g_node& node) { return parallel(node.geometry->direction(), direction); });
  return parallels ? parallels->representative() : nullptr;
}
