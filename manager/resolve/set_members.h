#pragma once

#include "nodes/basic_g_node.h"

// Places a member of a solved rigid set, which takes the motion of the set.
HXL3_placement HXL3_place_set_member(HXL3_set_g_node& set, HXL3_g_node& member);
