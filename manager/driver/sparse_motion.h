#pragma once

#include <vector>

#include "driver/driver_part.h"

class HXL3_g_node;
struct HXL3_linked_bodies;

// Bodies have moved until all constraints hold. Where fewer can go less far instead, these do: whoever could
// stay stays, and rather the many than the few. The bodies are given with all constraints on them, and
// whoever moves now is added.
void HXL3_make_motion_sparse(HXL3_idimension_system& system, HXL3_linked_bodies& moved);
// The same for those of all bodies that have moved.
void HXL3_make_motion_sparse(HXL3_idimension_system& system, const std::vector<HXL3_g_node*>& bodies);
