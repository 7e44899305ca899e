#pragma once

class HXL3_g_node;
class HXL3_node_list;
class HXL3_planes_of_known_circles;

// Free geometry can be held by its constraints to fixed geometry as if it were fixed itself.

// Moves the node to where they put it, until its next step starts. False when they leave it a choice.
bool HXL3_place_effectively_fixed(HXL3_g_node& node, const HXL3_planes_of_known_circles& known_planes);
// States that two geometries are concentric, in contact or perpendicular, when they are and no constraint
// says so.
void HXL3_add_implied_fixed_constraints(HXL3_g_node& a, HXL3_g_node& b, HXL3_node_list& list);
