#include <algorithm>

#include "foundation/timer.h"
#include "graph/preproc/preproc.h"
#include "graph/preproc/symmetry/symmetries.h"
#include "nodes/star_nodes.h"

void HXL3_drop_settled(HXL3_symmetries& symmetries) {
  std::erase_if(symmetries, [](const HXL3_symmetry_star* each) { return each->all_arms_set_aside(); });
}

void HXL3_settle_symmetry(HXL3_symmetry_star& symmetry) { symmetry.release_arms(); }

void HXL3_preproc::occ_symmetry_bonds(bool with_angles) {
  const HXL3_timer timer("HXL3_preproc::occ_symmetry_bonds");
  if (!node_lists.seen.has_dimension(HXL3_SYMMETRIC)) return;
  HXL3_symmetries symmetries;
  for (HXL3_basic_g_node& node : node_lists.unknown_g_nodes)
    if (HXL3_g_node* g = node.as_any_g_node(); g && g->is_symmetry_star())
      symmetries.push_back(g->as_symmetry_star());
  // Of those that repeat each other the first is kept, which shall be one that says how its elements look.
  std::ranges::stable_partition(symmetries, [](const HXL3_symmetry_star* each) {
    return each->arm_1->symmetry_sign() != HXL3_ALIGNMENT_NOT_SPECIFIED;
  });

  // What coincides or becomes parallel may settle the next symmetry.
  for (bool has_changed = true; has_changed;) {
    HXL3_merge_symmetries(symmetries);
    has_changed = false;
    for (HXL3_symmetry_star* symmetry : symmetries)
      has_changed |= HXL3_settle_own_images(*symmetry, with_angles);
  }
  if (!with_angles) return;

  HXL3_drop_settled(symmetries);
  HXL3_drop_repeated_directions(symmetries);
  HXL3_retire_mirrored_constraints(symmetries);
}
