/*
 * Enters a radius node in the radius entries of its geometry.
 */
#include "nodes/quantities/entry_nodes.h"

#include "nodes/g_node.h"

HXL3_hr_node::HXL3_hr_node(HXL3_r_node& radius, HXL3_g_node& g_node)
    : HXL3_node(&g_node.radius_entries), r_node(radius) {}
