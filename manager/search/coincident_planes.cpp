#include "search/coincident_planes.h"

#include "nodes/dimensions/d_node.h"
#include "nodes/relation_classes.h"
#include "search/reached_nodes.h"

void HXL3_collect_coincident_planes(HXL3_g_node& node, HXL3_ptr_array<HXL3_g_node>& planes) {
  using kind = HXL3_g_node_type;
  if (node.geometry->n_parameters() > 0) return;
  const auto is_plane = [](const HXL3_g_node& g) { return g.type == kind::plane; };
  const auto is_circle = [](const HXL3_g_node& g) { return g.type == kind::circle; };
  // What coincides with a circle only lies in its plane if it is flat as well.
  const auto stays_in_plane = [&](const HXL3_h_node& half) {
    const HXL3_g_node &near = *half.owner(), &far = *half.partner()->owner();
    return half.d_node().is_dimension(HXL3_COINCIDENT) &&
           (is_plane(far) || (is_circle(far) && (is_plane(near) || is_circle(near))));
  };
  HXL3_reached_nodes reached(node, stays_in_plane);
  for (HXL3_g_node& member : reached) {
    if (is_plane(member)) planes.append(&member);
    if (const HXL3_same_centre_class* in_set = member.local_same_centre_class())
      for (const HXL3_same_centre_node& equal : in_set->members) reached.add(equal.g_node());
  }
}
