#pragma once

#include <vector>

class HXL3_v_node;
struct HXL3_linked_bodies;

// Whether the constraints have no place at all, wherever these bodies go, and on whichever side of each other
// their ends are where none is asked for. That is told without a search, by shared directions, by lengths on
// the way round from one end of a constraint to the other, and by what is too large for its place. False also
// where these don't tell.
bool HXL3_are_proven_infeasible(const HXL3_linked_bodies& linked);
// As few of the constraints as do so. The first ones leave first.
std::vector<HXL3_v_node*> HXL3_find_proven_conflict(const HXL3_linked_bodies& linked);
// The same of one and some others, where lengths tell it, also of many: the fewest are found at once.
std::vector<HXL3_v_node*> HXL3_find_length_conflict(const HXL3_linked_bodies& linked, const HXL3_v_node& one);
