#pragma once

#include "foundation/stack.h"

class HXL3_g_node;

// The planes that coincidences put a geometry in, a plane itself included. None for curves and general
// surfaces.
void HXL3_collect_coincident_planes(HXL3_g_node& node, HXL3_ptr_array<HXL3_g_node>& planes);
