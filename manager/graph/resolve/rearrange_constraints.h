#pragma once

#include <cstdint>

#include "nodes/g_node.h"

// A geometry that is taken out of the graph takes its constraints along. Two of them can say something about
// the geometry at their other ends that then nobody says any more: two lines through the same point meet, a
// point on a line that lies in a plane is in that plane. So this is made a constraint of its own before.
//
// `open` are the constraints by which the node will be placed. Geometry with a new constraint is to be looked
// at again.
void HXL3_rearrange_constraints(HXL3_g_node& node, const HXL3_ptr_array<HXL3_h_node>& open,
                                HXL3_node_list& dimensions, HXL3_g_node_list& unknown);
