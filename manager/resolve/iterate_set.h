#pragma once

class HXL3_set_g_node;

// Places a rigid set by all constraints between its members and the geometry around it at once, however many
// there are. False when they contradict each other; the set then stays where it was.
bool HXL3_place_set_by_iteration(HXL3_set_g_node& set);
