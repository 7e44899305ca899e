#pragma once

#include <functional>
#include <vector>

class HXL3_kept_places;
class HXL3_v_node;
struct HXL3_linked_bodies;
struct HXL3_linked_nodes;

// Where a single body joins two parts of a constraint graph (a cut vertex), either part can go with it
// wherever it goes. So only within a block, which no single body cuts apart (a biconnected component), bodies
// have to be solved simultaneously.

// Solves each block alone whose constraints don't hold, and then moves the blocks rigidly until they meet in
// their cut bodies. False when a block has no solution; the rest is placed all the same.
bool HXL3_place_by_blocks(const HXL3_linked_bodies& linked,
                          const std::function<bool(const HXL3_linked_bodies&)>& solve);

// The bodies of some blocks have moved since the start. The other blocks follow rigidly.
void HXL3_let_blocks_follow(const HXL3_linked_bodies& linked, const HXL3_linked_bodies& moved,
                            const HXL3_kept_places& start);

// The block with a constraint: what contradicts the constraint is there. All nodes, where it is in no block.
HXL3_linked_nodes HXL3_find_block_around(HXL3_v_node& constraint, const HXL3_linked_nodes& linked);

// Mostly few constraints of a block contradict one of them: those of its split components, which no two
// bodies cut apart (foundation/split_components.h). The smallest come first, and at last the block.
std::vector<HXL3_linked_nodes> HXL3_find_split_components_around(HXL3_v_node& constraint,
                                                                 const HXL3_linked_nodes& block);
