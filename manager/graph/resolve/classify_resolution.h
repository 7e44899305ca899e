#pragma once

#include "nodes/resolution_code.h"

class HXL3_g_node;
class HXL3_resolving_partree;
class HXL3_resolving_sctree;

// Whether the constraints of a geometry can be met wherever its neighbours will be, and how. This only counts
// freedoms; how well the place would be determined is another question (HXL3_g_node::mark_resolved).
//
// The trees start from the node. They are filled as far as that was needed.
HXL3_resolution_code HXL3_classify_resolution(HXL3_g_node& node, HXL3_resolving_sctree& centre_tree,
                                              HXL3_resolving_partree& parallel_tree);
