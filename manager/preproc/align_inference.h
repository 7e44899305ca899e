#pragma once

#include "nodes/node_lists.h"

// Finds out which way geometry must look from what all dimensions together say about it, and marks the
// geometry of a parallel class accordingly.
void HXL3_infer_alignments(HXL3_node_lists& lists);
