#pragma once

#include "foundation/stack.h"

class HXL3_d_node;
class HXL3_g_node;

// Appends the constraints without a value that join one geometry to the mirror images of the other, in all
// the symmetries that start from it.
void HXL3_collect_symmetry_pair_constraints(HXL3_g_node& node, HXL3_g_node& other,
                                            HXL3_ptr_array<HXL3_d_node>& found);
