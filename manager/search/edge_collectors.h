#pragma once

#include "foundation/stack.h"
#include "nodes/h_node.h"

// Geometry that constraints make identical acts as one. These gather the constraints that leave such a group:
// the open halves that stand on its members, appended to `out`. What only repeats that members share a centre
// is left out, as far as the relation classes are known by then.

using HXL3_half_edges = HXL3_ptr_array<HXL3_h_node>;

void HXL3_collect_edges_across_identities(HXL3_g_node& node, HXL3_half_edges& out);
// Across what makes identical in every respect, the radius included; with `pending`, the pending halves go
// there.
void HXL3_collect_edges_across_identity_makers(HXL3_g_node& node, HXL3_half_edges& out,
                                               HXL3_half_edges* pending = nullptr);
// Only of one dimension type. Coincidences between centres count as concentric, and the other way round.
void HXL3_collect_edges_across_coincidences(HXL3_g_node& node, std::int32_t type, HXL3_half_edges& out,
                                            bool with_pending = false);

// A member of the group that is fixed, if there is one.
HXL3_g_node* HXL3_find_identity_representative(HXL3_g_node& node);
