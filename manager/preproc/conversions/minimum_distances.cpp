#include <vector>

#include "nodes/dimensions/d_node.h"
#include "preproc/preproc.h"

// Of the distances that a drag wants to be small, one in every component can be no distance at all.
void HXL3_preproc::convert_first_minimum_distances() {
  std::vector<bool> has_first(component_count + 1);
  for (HXL3_d_node& d : node_lists.d_nodes) {
    if (!d.is_minimum()) continue;
    const int component = d.g_node_1()->component_number();
    if (component < 1 || component > component_count || has_first[component]) continue;
    has_first[component] = true;
    if (!d.is_dimension(HXL3_DISTANCE)) continue;
    d.become(HXL3_COINCIDENT);
    d.reset();
  }
}
