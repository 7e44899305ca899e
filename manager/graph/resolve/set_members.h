#pragma once

#include "nodes/g_node.h"

// A member of a rigid set moves with it, and needs no constraints of its own. It is taken out of the graph
// when nothing outside hangs on it any more: `whole`, else not_now.
HXL3_resolution_code HXL3_member_resolution_code(HXL3_g_node& member);

// Places a member of a solved rigid set, which takes the motion of the set.
bool HXL3_place_set_member(HXL3_set_g_node& set, HXL3_g_node& member);
