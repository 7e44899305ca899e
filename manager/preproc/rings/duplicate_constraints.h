#pragma once

#include "nodes/node_lists.h"

// Of open constraints that ask for the same between the same two nodes, all but one become pending. Distances
// and angles only count if they are rigid, since others may get another value.
void HXL3_find_duplicate_constraints(HXL3_node_lists& lists);
