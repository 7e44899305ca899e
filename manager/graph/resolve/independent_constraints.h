#pragma once

#include "foundation/stack.h"

class HXL3_g_node;
class HXL3_h_node;

// Whether constraints ask for different things, wherever the geometry at their other ends will be. Distances
// from two points on a line and from the line itself, say, leave a point free to go round the line. Counting
// freedoms doesn't tell, nor does the present geometry, which may be off.
//
// The direction of the geometry is left out of it when that is placed apart.
bool HXL3_constraints_independent(HXL3_g_node& node, const HXL3_ptr_array<HXL3_h_node>& constraints,
                                  bool splits_direction);
