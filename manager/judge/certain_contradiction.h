#pragma once

#include <vector>

class HXL3_d_node;
class HXL3_v_node;
struct HXL3_linked_bodies;

// Whether the constraints have no place at all, wherever these bodies go and on whichever side of each other
// their ends are. That is told without a search, by shared directions and by lengths on the way round from
// one end of a constraint to the other. False also where these don't tell.
bool HXL3_certainly_contradict(const HXL3_linked_bodies& linked);
// As few of the constraints as do so. Among many, near to one that doesn't hold.
std::vector<HXL3_d_node*> HXL3_find_certain_contradiction(const HXL3_linked_bodies& linked,
                                                          const HXL3_v_node& unmet);
