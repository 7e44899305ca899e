#include "nodes/quantities/entry_nodes.h"

#include "nodes/g_node.h"

HXL3_ai_node::HXL3_ai_node(HXL3_g_node& source, HXL3_g_node& copy_node)
    : HXL3_ap_node(source.attached_copies), copy(copy_node) {
  copy.ai_entry = this;
}

void HXL3_ai_node::destroy() {
  copy.ai_entry = nullptr;
  HXL3_ap_node::destroy();
}

HXL3_hr_node::HXL3_hr_node(HXL3_r_node& radius, HXL3_g_node& g_node)
    : HXL3_ap_node(g_node.radius_entries), r_node(radius), given_g_node(g_node) {}
