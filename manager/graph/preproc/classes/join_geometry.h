#pragma once

#include <vector>

#include "interface/enumerations.h"

// Say of two geometries that they share a centre or a direction, when a stage has found it out: their
// relation classes become one, and a new dimension records the fact. With `join_keys` the perpendicular
// constraints of both parallel groups are gathered on one node too (HXL3_find_key_parallel_node).

// The constraints of one move over to the other, a fixed one if there is, as far as they can be solved there.
// Answers the dimensions made: none when the two had the same centre before.
std::vector<HXL3_d_node*> HXL3_make_same_centre(HXL3_g_node& a, HXL3_g_node& b, bool join_keys);
// Null when they were parallel before.
HXL3_d_node* HXL3_make_parallel(HXL3_g_node& a, HXL3_g_node& b, bool join_keys,
                                HXL3_alignment alignment = HXL3_ALIGNMENT_NOT_SPECIFIED);
// The same of a right angle between them.
HXL3_d_node* HXL3_make_perpendicular(HXL3_g_node& a, HXL3_g_node& b, bool join_keys);
