#pragma once

#include <cstdint>

#include "interface/enumerations.h"

class HXL3_d_node;
class HXL3_g_node;
class HXL3_node_list;

// The manager's own dimensions. Each is made between two nodes in a list of dimensions, is ready for the
// evaluation that runs, and is not known to the application. To take one away again without that counting as
// a change of the system, make it quiet (HXL3_d_node::set_quiet).

HXL3_d_node& HXL3_make_d_node(HXL3_g_node& g1, HXL3_g_node& g2, std::int32_t type, HXL3_node_list& list,
                              HXL3_alignment alignment = HXL3_ALIGNMENT_NOT_SPECIFIED);
// Ends where the source ends, if that has help points.
HXL3_d_node& HXL3_make_d_node_from(HXL3_g_node& g1, HXL3_g_node& g2, std::int32_t type, HXL3_node_list& list,
                                   HXL3_d_node& source,
                                   HXL3_alignment alignment = HXL3_ALIGNMENT_NOT_SPECIFIED);
// With a value, and on a side: see HXL3_dimension_data::half_space_code.
HXL3_d_node& HXL3_make_d_node_valued(HXL3_g_node& g1, HXL3_g_node& g2, std::int32_t type, double value,
                                     HXL3_node_list& list,
                                     HXL3_alignment alignment = HXL3_ALIGNMENT_NOT_SPECIFIED,
                                     int half_space_code = 0);

// --- Dimensions that say what the present geometry already fulfils. They are quiet ---

void HXL3_imply_concentric(HXL3_g_node& g1, HXL3_g_node& g2, HXL3_node_list& list);
void HXL3_imply_concentric_equal_radius(HXL3_g_node& g1, HXL3_g_node& g2, HXL3_node_list& list);
void HXL3_imply_parallel(HXL3_g_node& g1, HXL3_g_node& g2, HXL3_node_list& list);
// These two are false, and make nothing, where the geometries don't touch or aren't perpendicular.
bool HXL3_imply_contact(HXL3_g_node& g1, HXL3_g_node& g2, HXL3_node_list& list);
bool HXL3_imply_perpendicular(HXL3_g_node& g1, HXL3_g_node& g2, HXL3_node_list& list);

// How the directions lie now, for a dimension that can tell the two ways apart.
HXL3_alignment HXL3_current_alignment(const HXL3_g_node& g1, const HXL3_g_node& g2, std::int32_t type);
// Two nodes that become connected belong to one component: one without a number takes the other's.
void HXL3_share_component(HXL3_g_node& g1, HXL3_g_node& g2);
