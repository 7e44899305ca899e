#pragma once

#include <cstdint>

#include "interface/enumerations.h"

class HXL3_d_node;
class HXL3_g_node;
class HXL3_node_list;

// Make an internal dimension between two nodes, ready for the present evaluation. The application isn't
// informed of it.

HXL3_d_node& HXL3_make_d_node(HXL3_g_node& g1, HXL3_g_node& g2, std::int32_t type, HXL3_node_list& list,
                              HXL3_alignment alignment = HXL3_ALIGNMENT_NOT_SPECIFIED);
HXL3_d_node& HXL3_make_d_node_valued(HXL3_g_node& g1, HXL3_g_node& g2, std::int32_t type, double value,
                                     HXL3_node_list& list);

// The present alignment of the directions, for dimension types that distinguish it.
HXL3_alignment HXL3_current_alignment(const HXL3_g_node& g1, const HXL3_g_node& g2, std::int32_t type);
