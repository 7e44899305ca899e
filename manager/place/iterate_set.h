#pragma once

#include <optional>

class HXL3_set_g_node;

// Places a rigid set by all constraints between its members and the geometry around it at once, however many
// there are. False when they contradict each other; the set then stays where it was.
bool HXL3_place_set_by_iteration(HXL3_set_g_node& set);

// Whether there is a place for the set wherever the geometry around it will be, at least near where that is
// now: no constraint may depend on the others. Nothing moves. Answers how well the place is determined, see
// HXL3_conditioning.
std::optional<double> HXL3_try_set_by_iteration(HXL3_set_g_node& set);
