#pragma once

#include "nodes/node_lists.h"

// Splits the unresolved part of the graph into pieces that can be solved apart. Copies of the geometry where
// it was split enter the unknown nodes. False when nothing was split.
bool HXL3_split_reducible(HXL3_node_lists& lists);
