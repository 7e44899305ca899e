#include <vector>

#include "foundation/timer.h"
#include "nodes/dimensions/d_node.h"
#include "preproc/preproc.h"
#include "preproc/rings/duplicate_constraints.h"

// What a constraint between a geometry and itself asks for holds always or never.
void HXL3_preproc::settle_self_dimensions() {
  for (HXL3_d_node& d : node_lists.d_nodes)
    if (!d.is_set_aside() && d.g_node_1() == d.g_node_2()) d.set_aside();
}

// The application derives one geometry of a dependence from the other, with its direction.
void HXL3_preproc::process_dependence_duplicates(bool make_redundant) {
  if (!node_lists.seen.has_dimension(HXL3_DEPENDENCE)) return;
  std::vector<HXL3_d_node*> parallels;
  for (const HXL3_d_node& dependence : node_lists.d_nodes) {
    if (!dependence.is_dependence()) continue;
    for (const HXL3_h_node& half : HXL3_open_h_nodes(*dependence.g_node_1())) {
      HXL3_d_node& d = half.d_node();
      if (half.partner()->owner() != dependence.g_node_2() || d.is_dependence()) continue;
      d.beside_dependence = true;
      if (make_redundant && d.is_dimension(HXL3_PARALLEL)) parallels.push_back(&d);
    }
  }
  for (HXL3_d_node* d : parallels) d->make_pending();
}

void HXL3_preproc::make_multiple_constraints_redundant() {
  const HXL3_timer timer("HXL3_preproc::make_multiple_constraints_redundant");
  HXL3_find_duplicate_constraints(node_lists);
}
