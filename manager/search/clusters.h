#pragma once

#include "foundation/stack.h"
#include "search/search_mask.h"

// Geometry that chains of constraints tie together in the way that a mask says.

// The constraints that lead out of the cluster around a node: the halves on its members, open ones and, if
// wanted, pending.
void HXL3_collect_cluster_edges(HXL3_g_node& node, HXL3_search_mask mask, HXL3_ptr_array<HXL3_h_node>& open,
                                HXL3_ptr_array<HXL3_h_node>* pending = nullptr);
// The same in all states, and across all but pending ones.
void HXL3_collect_cluster_boundary(HXL3_g_node& node, HXL3_search_mask mask,
                                   HXL3_ptr_array<HXL3_h_node>& edges);
