#pragma once

#include <vector>

class HXL3_g_node;
class HXL3_node_list;

// Where members of a rigid set hold geometry in place, it moves with them. Then the set gets a copy of it,
// for the other constraints in the set to meet, and new constraints tie the two. The nodes are the same
// geometry. True when a copy was made.
bool HXL3_replicate_into_sets(const std::vector<HXL3_g_node*>& equal_nodes, HXL3_node_list& list);
