#pragma once

#include "foundation/stack.h"
#include "nodes/resolution_code.h"

class HXL3_g_node;
class HXL3_h_node;
class HXL3_resolving_partree;
class HXL3_resolving_sctree;

// Of all constraints on a geometry, and on what is placed with it, those that will place it; and the others,
// which follow from them and are only checked.
struct HXL3_placing_constraints {
  HXL3_placing_constraints(HXL3_g_node& node, HXL3_resolution_code code, HXL3_resolving_sctree& centre_tree,
                           HXL3_resolving_partree& parallel_tree);

  HXL3_ptr_array<HXL3_h_node> placing;
  HXL3_ptr_array<HXL3_h_node> deferred;
};
