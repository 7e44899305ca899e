#include "graph/preproc/classes/relation_tidying.h"
#include "nodes/dimensions/d_node.h"
#include "nodes/dimensions/make_d_node.h"
#include "nodes/node_lists.h"
#include "search/reached_nodes.h"

namespace {

bool is_circle(const HXL3_g_node& node) { return node.type == HXL3_g_node_type::circle; }

// To other circles with the same axis, also by way of that axis.
bool leads_along_axis(const HXL3_h_node& half) {
  const HXL3_g_node& far = *half.partner()->owner();
  const HXL3_d_node& d = half.d_node();
  return (d.is_dimension(HXL3_COINCIDENT) && is_circle(far)) ||
         (d.is_concentric() && far.geometry->has_axis());
}

// What says already that the circle has something in common with one of the class: at best that they
// coincide.
HXL3_d_node* link_to_class(const HXL3_g_node& circle, const HXL3_identity_class& identity) {
  HXL3_d_node* link = nullptr;
  for (const HXL3_h_node& half : HXL3_open_h_nodes(circle)) {
    const HXL3_g_node& far = *half.partner()->owner();
    if (!is_circle(far) || far.identity_class_record() != &identity) continue;
    if (half.d_node().is_dimension(HXL3_COINCIDENT)) return &half.d_node();
    if (!link && half.d_node().is_concentric()) link = &half.d_node();
  }
  return link;
}

// States that two circles are the same, in place of the concentricity that they may have.
void make_coincident(HXL3_g_node& circle, HXL3_g_node& equal, HXL3_d_node* concentricity) {
  HXL3_g_node& other = concentricity ? *concentricity->other_end(&circle) : equal;
  HXL3_make_d_node(circle, other, HXL3_COINCIDENT, HXL3_current_graph().d_nodes);
  if (concentricity) concentricity->make_pending();
  HXL3_same_centre_class::unite(*circle.same_centre_class_record(), *other.same_centre_class_record());
}

}  // namespace

void HXL3_add_identical_circles(HXL3_g_node& start, HXL3_identity_class& identity,
                                const HXL3_in_one_plane& in_one_plane) {
  HXL3_identity_class* joined = &identity;
  const auto enter = [&](HXL3_g_node& circle) {
    if (HXL3_identity_class* present = circle.identity_class_record())
      joined = &HXL3_identity_class::unite(*joined, *present);
    else
      new HXL3_identity_node(*joined, circle);
  };
  enter(start);
  for (HXL3_g_node& circle : HXL3_reached_nodes(start, leads_along_axis, HXL3_h_state::open)) {
    if (&circle == &start || !is_circle(circle)) continue;
    HXL3_d_node* link = link_to_class(circle, *joined);
    if (!link || !link->is_dimension(HXL3_COINCIDENT)) {
      if (!circle.same_radius_class(start) || !in_one_plane(circle, start)) continue;
      make_coincident(circle, start, link);
    }
    enter(circle);
  }
}
