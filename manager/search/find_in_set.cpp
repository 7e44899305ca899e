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

HXL3_g_node* HXL3_find_parallel_member(const HXL3_set_g_node& set, const HXL3_dir_3d& direction) {
  for (const HXL3_parallel_class& parallels : set.local_relations.parallel.classes)
    if (HXL3_g_node* shown_by = parallels.representative();
        shown_by && parallel(shown_by->geometry->direction(), direction))
      return shown_by;
  return nullptr;
}
