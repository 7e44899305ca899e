#include <vector>

#include "driver/each_node.h"
#include "foundation/timer.h"
#include "preproc/preproc.h"

namespace {

// A point in the plane of a circle, where its centre is.
struct flat_centre {
  HXL3_g_node* point = nullptr;
  HXL3_g_node* plane = nullptr;
};

flat_centre find_flat_centre(const HXL3_g_node& circle) {
  for (const HXL3_h_node& half : HXL3_open_h_nodes(circle)) {
    HXL3_g_node* far = half.partner()->owner();
    if (far->type != HXL3_g_node_type::point || !half.d_node().is_concentric()) continue;
    if (HXL3_g_node* plane = half.d_node().common_coplanar_plane()) return {far, plane};
  }
  return {};
}

// What is about the centre, and ends in the same plane.
bool concerns_centre(const HXL3_h_node& half, const flat_centre& centre) {
  const HXL3_d_node& d = half.d_node();
  const HXL3_g_node& far = *half.partner()->owner();
  return !d.is_coincident_or_concentric() && !d.is_dimension(HXL3_TANGENT) && !d.is_purely_angular() &&
         !d.depends_on(*half.owner()) && !HXL3_g_node::same_centre(far, *centre.point) &&
         far.find_d_node_to(*centre.plane);
}

}  // namespace

// In its plane, a circle is held by constraints on its centre; there they are easier to see through.
void HXL3_preproc::reassign_circles() {
  const HXL3_timer timer("HXL3_preproc::reassign_circles");
  for (HXL3_g_node& circle : HXL3_geometry_of(node_lists.unknown_g_nodes)) {
    if (circle.type != HXL3_g_node_type::circle) continue;
    const flat_centre centre = find_flat_centre(circle);
    if (!centre.point || HXL3_g_node::same_centre(circle, *centre.point)) continue;
    for (HXL3_h_node& half : HXL3_removable(HXL3_open_h_nodes(circle)))
      if (concerns_centre(half, centre)) half.move_to_g_node(*centre.point);
  }
}
