#pragma once

#include "nodes/node_lists.h"

// Of open constraints without a value that ask for the same between the same two nodes, all but one become
// pending. That one, and what ties their geometry to those nodes, is recorded to imply them.
void HXL3_find_duplicate_constraints(HXL3_node_lists& lists);
