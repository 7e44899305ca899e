#pragma once

#include "nodes/g_node.h"

struct HXL3_resolution;

// A member of a rigid set moves with it, and doesn't need its own constraints. It can be taken out of the
// graph when these follow from others that tie the set to the same geometry; free geometry that hangs on the
// member goes with it.

// How; it is `position` or `whole`, or not_now.
HXL3_resolution_code HXL3_member_resolution_code(HXL3_g_node& member);
bool HXL3_resolve_set_member(HXL3_g_node& member, HXL3_resolution& resolution);

// Places a member of a solved rigid set, which takes the motion of the set.
HXL3_placement HXL3_place_set_member(HXL3_set_g_node& set, HXL3_g_node& member);
