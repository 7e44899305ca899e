#pragma once

#include "nodes/g_node.h"

// A copy of the node for a piece that is cut off from the graph: the first of its children, with the node as
// split parent. A copy may also stand for the direction alone.
HXL3_g_node& HXL3_make_split_g_node(HXL3_g_node& parent, HXL3_g_node_list& list, bool only_direction = false);
