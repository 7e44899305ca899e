#pragma once

#include <functional>
#include <vector>

class HXL3_kept_places;
class HXL3_v_node;
struct HXL3_linked_bodies;
struct HXL3_linked_nodes;

// If a single body joins two parts of the constraint graph (a cut vertex), either part can follow it rigidly.
// So bodies only have to be solved simultaneously within a block, which no single body cuts apart (a
// biconnected component).

// Solves each block with an unsatisfied constraint alone, and then moves the blocks rigidly so that they meet
// in their cut bodies. False when a block has no solution; the other blocks are placed all the same.
bool HXL3_place_by_blocks(const HXL3_linked_bodies& linked,
                          const std::function<bool(const HXL3_linked_bodies&)>& solve);

// The bodies of some blocks have moved since the start. The other blocks follow rigidly.
void HXL3_let_blocks_follow(const HXL3_linked_bodies& linked, const HXL3_linked_bodies& moved,
                            const HXL3_kept_places& start);

// The block of a constraint. All constraints in conflict with it are there. All nodes, if it is in no block.
HXL3_linked_nodes HXL3_find_block_around(HXL3_v_node& constraint, const HXL3_linked_nodes& linked);

// The split components of a block around a constraint, which no two bodies cut apart
// (foundation/split_components.h). Most conflicts lie in a small one. The smallest come first, and the whole
// block last.
std::vector<HXL3_linked_nodes> HXL3_find_split_components_around(HXL3_v_node& constraint,
                                                                 const HXL3_linked_nodes& block);
