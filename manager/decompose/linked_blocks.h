#pragma once

#include <functional>
#include <vector>

class HXL3_kept_places;
class HXL3_v_node;
struct HXL3_linked_bodies;
struct HXL3_linked_nodes;

// What hangs on a single body can follow it wherever that goes. So only those that hold each other round a
// ring have to find their places together: each such block is placed by itself where it doesn't hold, and
// then they are put on each other. False when one of them finds no place: the others go to theirs all the
// same.
bool HXL3_place_by_blocks(const HXL3_linked_bodies& linked,
                          const std::function<bool(const HXL3_linked_bodies&)>& place);

// Some that hold each other have found another place than at the start. All others are brought along.
void HXL3_bring_along(const HXL3_linked_bodies& linked, const HXL3_linked_bodies& moved,
                      const HXL3_kept_places& start);

// What contradicts a constraint is in the same ring. All, where it is in none.
HXL3_linked_nodes HXL3_find_ring_around(HXL3_v_node& one, const HXL3_linked_nodes& linked);

// Where others hold its ends to each other, that is mostly said by few of them: the smallest pieces of the
// ring that it is in (foundation/split_components.h), and at last the ring.
std::vector<HXL3_linked_nodes> HXL3_find_split_components_around(HXL3_v_node& one,
                                                                 const HXL3_linked_nodes& ring);
