#pragma once

#include "foundation/stack.h"

class HXL3_d_node;
class HXL3_g_node;

// What symmetries say about a constraint: see mirrored_pairs.h.

// Appends the constraints without a value on directions that join one geometry to the other, or an image of
// the one to an image of the other.
void HXL3_collect_symmetry_pair_constraints(HXL3_g_node& node, HXL3_g_node& other,
                                            HXL3_ptr_array<HXL3_d_node>& found);
