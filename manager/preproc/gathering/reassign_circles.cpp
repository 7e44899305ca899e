#include "foundation/timer.h"
#include "nodes/each_node.h"
#include "preproc/preproc.h"

namespace {

HXL3_g_node* find_centre_in_plane(const HXL3_g_node& circle) {
  for (const HXL3_h_node& half : HXL3_open_h_nodes(circle)) {
    HXL3_g_node* far = half.partner()->owner();
    if (far->type == HXL3_g_node_type::point && half.d_node().is_concentric() && far->coplanar_with(circle))
      return far;
  }
  return nullptr;
}

// What is about the centre, and ends in the plane of the circle.
bool concerns_centre(const HXL3_h_node& half, const HXL3_g_node& centre) {
  const HXL3_g_node &circle = *half.owner(), &far = *half.partner()->owner();
  const HXL3_d_node& d = half.d_node();
  return !d.is_coincident_or_concentric() && !d.is_purely_angular() && !d.depends_on(circle) &&
         far.coplanar_with(circle) && !HXL3_g_node::same_centre(far, centre);
}

}  // namespace

// In its plane, a circle is held by constraints on its centre; there they are easier to see through.
void HXL3_preproc::reassign_circles() {
  const HXL3_timer timer("HXL3_preproc::reassign_circles");
  if (!node_lists.seen.has_geometry(HXL3_kind_bit(HXL3_g_node_type::circle))) return;
  for (HXL3_g_node& circle : HXL3_geometry_of(node_lists.unknown_g_nodes)) {
    if (circle.type != HXL3_g_node_type::circle) continue;
    HXL3_g_node* centre = find_centre_in_plane(circle);
    if (!centre || HXL3_g_node::same_centre(circle, *centre)) continue;
    for (HXL3_h_node& half : HXL3_removable(HXL3_open_h_nodes(circle)))
      if (concerns_centre(half, *centre)) half.move_to_g_node(*centre);
  }
}
