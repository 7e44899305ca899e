#pragma once

#include <vector>

#include "driver/driver_part.h"

class HXL3_g_node;
struct HXL3_linked_bodies;

// Many bodies may have moved a little until all constraints hold. Where fewer of them can do, and all
// together less far, the others go back: a changed length moves one part, and not all that hang on it. The
// bodies are given with all constraints on them; those that move only now are added.
void HXL3_make_motion_sparse(HXL3_idimension_system& system, HXL3_linked_bodies& moved);
// The same for those of all bodies that have moved. Answers the bodies that move only now and aren't among
// these.
std::vector<HXL3_g_node*> HXL3_make_motion_sparse(HXL3_idimension_system& system,
                                                  const std::vector<HXL3_g_node*>& bodies);
