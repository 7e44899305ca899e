#include "foundation/timer.h"
#include "graph/preproc/preproc.h"
#include "model/class_pair_table.h"
#include "nodes/dimensions/d_node.h"

// Which directions are perpendicular is known for whole parallel classes, once a constraint says it of two
// members. The constraint may have moved since it was made; what it is about hasn't.
void HXL3_preproc::make_perpendicular_table() {
  const HXL3_timer timer("HXL3_preproc::make_perpendicular_table");
  HXL3_class_pair_table& table = *HXL3_current_globals().class_pair_table;
  table = {};
  if (!node_lists.seen.has_dimension(HXL3_PERPENDICULAR, HXL3_ANGLE)) return;
  const auto enter = [&](HXL3_d_node& d, bool is_lasting) {
    if (d.is_set_aside() || d.ends_not_open()) return;
    const std::int32_t class1 = d.given_g_node_1()->geometry->parallel_class(),
                       class2 = d.given_g_node_2()->geometry->parallel_class();
    if (d.is_dimension(HXL3_PERPENDICULAR)) table.mark(class1, class2);
    if (is_lasting && d.is_dimension(HXL3_ANGLE) && d.angle_axis()) table.attach(class1, class2, &d);
  };
  for (HXL3_d_node& d : node_lists.d_nodes) enter(d, true);
  for (HXL3_d_node& d : node_lists.extra_d_nodes) enter(d, false);
}
