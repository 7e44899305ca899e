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

// The open dimensions on the way from one geometry to another with the same centre, in order. From member to
// member of a rigid set with the same centre, the way needs no dimension. False when there is no way.
bool HXL3_same_centre_path(HXL3_g_node& from, HXL3_g_node& to, HXL3_ptr_array<HXL3_d_node>& path);
