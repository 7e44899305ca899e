#include "search/clusters.h"

#include "nodes/dimensions/d_node.h"
#include "nodes/relation_classes.h"
#include "search/reached_nodes.h"

void HXL3_collect_cluster_edges(HXL3_g_node& node, HXL3_search_mask mask, HXL3_ptr_array<HXL3_h_node>& open,
                                HXL3_ptr_array<HXL3_h_node>* pending) {
  const auto joins = [&](const HXL3_h_node& half) {
    return half.is_open() && HXL3_matches_search_mask(half.d_node(), mask);
  };
  HXL3_for_each_leaving(node, pending ? HXL3_h_state::pending : HXL3_h_state::open, joins,
                        [&](HXL3_h_node& half) { (half.is_open() ? open : *pending).append(&half); });
}

void HXL3_collect_cluster_boundary(HXL3_g_node& node, HXL3_search_mask mask,
                                   HXL3_ptr_array<HXL3_h_node>& edges) {
  const auto joins = [&](const HXL3_h_node& half) {
    return half.state() != HXL3_h_state::pending && HXL3_matches_search_mask(half.d_node(), mask);
  };
  HXL3_for_each_leaving(node, HXL3_h_state::used, joins, [&](HXL3_h_node& half) { edges.append(&half); });
}
