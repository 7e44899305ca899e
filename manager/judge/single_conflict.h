#pragma once

#include <vector>

class HXL3_v_node;
struct HXL3_linked_nodes;

// Whether a single constraint keeps all from holding: then no search for a solution of all is worth its time.

// Where all others hold nearby, and a few of them contradict it.
bool HXL3_is_one_held_off(const HXL3_linked_nodes& linked);
// Of points that are drawn as they hold, but for one length that the others determine: another solution would
// fit it only by chance.
bool HXL3_is_one_length_too_many(const HXL3_linked_nodes& linked);

// What holds the ends of an unmet constraint to each other, in the smallest split component that tells it.
// All others have to hold.
std::vector<HXL3_v_node*> HXL3_find_held_off(HXL3_v_node& unmet, const HXL3_linked_nodes& block);
