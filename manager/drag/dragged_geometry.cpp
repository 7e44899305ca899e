/*
 * Looks for a failure from the node outwards: its own status, then the reported status of each
 * dimension on it, then the same again for its rigid set.
 */
#include "drag/dragged_geometry.h"

#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"

bool HXL3_has_bad_status(const HXL3_g_node& node) {
  const HXL3_g_node_status status = node.status.current;
  // Relies on the order of the enumerators: whatever lies between these two counts as bad.
  if (status >= HXL3_G_OVER_DEFINED && status <= HXL3_G_NOT_CHANGED) return true;
  for (const HXL3_h_node& half : node.h_nodes) {
    const HXL3_d_node_status of_dimension = half.d_node().reported.current;
    if (of_dimension == HXL3_D_NOT_SOLVED ||
        (of_dimension >= HXL3_D_OVER_DEFINED && of_dimension <= HXL3_D_NOT_CHANGED))
      return true;
  }
  const HXL3_set_g_node* set = node.rigid_set();
  return set && HXL3_has_bad_status(*set);
}
