#include "drag/dragged_geometry.h"

#include "nodes/dimensions/d_node.h"
#include "nodes/set_g_node.h"
#include "search/reached_nodes.h"

void HXL3_flip_for_drag(HXL3_g_node& node) {
  switch (node.raw_level) {
    case HXL3_level::free: node.raw_level = HXL3_level::dragged; break;
    case HXL3_level::dragged: node.raw_level = HXL3_level::free; break;
    case HXL3_level::fixed: node.raw_level = HXL3_level::dragged_fixed; break;
    case HXL3_level::dragged_fixed: break;
  }
  node.freedoms = -node.freedoms;
}

void HXL3_restore_after_drag(HXL3_g_node& node) {
  if (node.raw_level == HXL3_level::dragged) node.raw_level = HXL3_level::free;
  node.freedoms = std::abs(node.freedoms);
}

bool HXL3_propagate_transform_to_connected(HXL3_g_node& node, const HXL3_transform_3d& transform) {
  if (node.split_parent() && !node.is_solved_state()) return false;
  const auto crosses = [](const HXL3_h_node& half) {
    const bool is_used_up =
        half.state() == HXL3_h_state::used && half.partner()->state() == HXL3_h_state::used;
    return !is_used_up && half.d_node().makes_identical_free();
  };
  for (HXL3_g_node& reached : HXL3_reached_nodes(node, crosses))
    if (!reached.is_in_rigid_set() && reached.is_solved_state() && reached.level() != HXL3_level::fixed)
      reached.geometry->apply_change(transform, nullptr);
  for (HXL3_g_node* child : node.children) HXL3_propagate_transform_to_connected(*child, transform);
  return true;
}

bool HXL3_has_bad_status(const HXL3_g_node& node) {
  const HXL3_g_node_status status = node.status.current;
  if (status == HXL3_G_UNKNOWN || (status >= HXL3_G_OVER_DEFINED && status <= HXL3_G_NOT_CHANGED))
    return true;
  for (const HXL3_h_node& half : node.h_nodes) {
    const HXL3_d_node_status of_dimension = half.d_node().reported.current;
    if (of_dimension == HXL3_D_NOT_SOLVED ||
        (of_dimension >= HXL3_D_OVER_DEFINED && of_dimension <= HXL3_D_NOT_CHANGED))
      return true;
  }
  const HXL3_set_g_node* set = node.rigid_set();
  return set && HXL3_has_bad_status(*set);
}
