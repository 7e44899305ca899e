#pragma once

class HXL3_g_node;

// A copy of the geometry for one aspect of it (nodes/geometry_node_kinds.h), which takes over the constraints
// that concern only this aspect. The copy stands in the graph on its own, and a constraint ties the two.

void HXL3_make_angular_g_node(HXL3_g_node& node);  // for the direction
void HXL3_make_alias_g_node(HXL3_g_node& node);    // for the centre; what touches the boundary stays
void HXL3_make_radial_g_node(HXL3_g_node& node);   // for the radius
