#pragma once

#include <vector>

#include "driver/driver_part.h"

class HXL3_g_node;
struct HXL3_linked_bodies;

// A solver may move many bodies a little until all constraints are satisfied. A solution with fewer moved
// bodies replaces the present one if their total motion isn't greater: a changed length moves one part, and
// not all parts that are connected with it. `moved` has the moved bodies with all constraints on them. Bodies
// that move instead of these are added.
void HXL3_make_motion_sparse(HXL3_idimension_system& system, HXL3_linked_bodies& moved);
// The same for those of these bodies that have moved. Returns the other bodies that move instead.
std::vector<HXL3_g_node*> HXL3_make_motion_sparse(HXL3_idimension_system& system,
                                                  const std::vector<HXL3_g_node*>& bodies);
