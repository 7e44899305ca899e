#pragma once

#include <optional>

class HXL3_set_g_node;

// Places a rigid set by all constraints between its members and the geometry around it at once, however many
// there are. False when they contradict each other; the set then stays where it was.
bool HXL3_place_set_by_iteration(HXL3_set_g_node& set);

// What a set would be like that is placed this way.
struct HXL3_set_trial {
  double conditioning;  // how well its place is determined, see HXL3_conditioning
  int freedoms;         // that it keeps
};

// Whether there is a place for the set wherever the geometry around it will be, at least near where that is
// now: no constraint may depend on the others. Nothing moves.
std::optional<HXL3_set_trial> HXL3_try_set_by_iteration(HXL3_set_g_node& set);
