#pragma once

#include "nodes/node_lists.h"

// Merges rigid sets that their constraints hold rigidly to one another: one of them takes in the others.
void HXL3_make_super_sets(HXL3_node_lists& lists);
