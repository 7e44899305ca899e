#include "search/edge_collectors.h"

#include "nodes/dimensions/d_node.h"
#include "search/reached_nodes.h"

namespace {

HXL3_g_node& far_end(const HXL3_h_node& half) { return *half.partner()->owner(); }

bool leads_to_identical(const HXL3_h_node& half) { return half.is_open() && half.d_node().makes_identical(); }
bool leads_to_fully_identical(const HXL3_h_node& half) {
  return half.is_open() && half.d_node().is_identity_making();
}

// Before the classes are filled nothing is known to have the same centre.
bool leaves_centre(const HXL3_h_node& half) {
  return far_end(half).type == HXL3_g_node_type::star ||
         !HXL3_g_node::same_centre(*half.owner(), far_end(half));
}

bool is_of_type(const HXL3_d_node& d, std::int32_t type) {
  switch (type) {
    case HXL3_COINCIDENT: return d.is_coincident();
    case HXL3_CONCENTRIC: return d.is_concentric();
    default: return d.dimension_type() == type;
  }
}

}  // namespace

// --- Constraints that leave a group ---

void HXL3_collect_edges_across_identities(HXL3_g_node& node, HXL3_half_edges& out) {
  HXL3_for_each_leaving(node, HXL3_h_state::open, leads_to_identical, [&](HXL3_h_node& half) {
    if (leaves_centre(half)) out.append(&half);
  });
}

void HXL3_collect_edges_across_identity_makers(HXL3_g_node& node, HXL3_half_edges& out,
                                               HXL3_half_edges* pending) {
  const HXL3_h_state last = pending ? HXL3_h_state::pending : HXL3_h_state::open;
  HXL3_for_each_leaving(node, last, leads_to_fully_identical, [&](HXL3_h_node& half) {
    const HXL3_g_node& far = far_end(half);
    if (far.type == HXL3_g_node_type::star || !half.owner()->is_identical(far))
      (half.is_open() ? out : *pending).append(&half);
  });
}

void HXL3_collect_edges_across_coincidences(HXL3_g_node& node, std::int32_t type, HXL3_half_edges& out,
                                            bool with_pending) {
  const HXL3_h_state last = with_pending ? HXL3_h_state::pending : HXL3_h_state::open;
  HXL3_for_each_leaving(node, last, leads_to_identical, [&](HXL3_h_node& half) {
    if (is_of_type(half.d_node(), type) && leaves_centre(half)) out.append(&half);
  });
}

HXL3_g_node* HXL3_find_identity_representative(HXL3_g_node& node) {
  for (HXL3_g_node& member : HXL3_reached_nodes(node, leads_to_identical))
    if (member.level_not_0()) return &member;
  return nullptr;
}
