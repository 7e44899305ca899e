#pragma once

#include "foundation/stack.h"
#include "nodes/resolution_code.h"

class HXL3_g_node;
class HXL3_h_node;
class HXL3_resolving_partree;
class HXL3_resolving_sctree;

// The constraints on a geometry, and on what is placed with it, by which it can be placed. Often they say
// more than is needed: a line through two points also lies in every plane that holds both. Then some are
// deferred, to be checked when the geometry is in its place.
class HXL3_placing_constraints {
 public:
  HXL3_placing_constraints(HXL3_g_node& node, HXL3_resolution_code code, HXL3_resolving_sctree& centre_tree,
                           HXL3_resolving_partree& parallel_tree);

  void defer();            // what follows from others
  void prefer_deferred();  // where they say the same as one that places the geometry, and are better placed
  void drop_angular();     // the direction is placed apart

  HXL3_ptr_array<HXL3_h_node> placing;
  HXL3_ptr_array<HXL3_h_node> deferred;  // also what others have deferred before
  const bool splits_direction;

 private:
  HXL3_g_node& node_;
};
