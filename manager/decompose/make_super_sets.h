#pragma once

#include "nodes/node_lists.h"

// Merges rigid sets that their constraints hold rigidly to one another.
void HXL3_make_super_sets(HXL3_node_lists& lists);
