#pragma once

#include <cstddef>
#include <vector>

class HXL3_v_node;
struct HXL3_linked_nodes;

// Looks for constraints that can't hold together. It takes long to find out that some have no place, so that
// is done for few alone.

// Of more, it takes too long to leave out each by itself.
inline constexpr std::size_t HXL3_most_examined = 30;

// To a place near by. Where there is none, all stay.
bool HXL3_go_where_all_hold(const HXL3_linked_nodes& linked);

// Where that is known without a search: as few as possible, mostly around one that doesn't hold.
std::vector<HXL3_v_node*> HXL3_find_certainly_impossible(HXL3_v_node& unmet, const HXL3_linked_nodes& linked);
// The same where the others join its ends by a chain of joints (joint_ring.h). For that its body is tried
// elsewhere.
std::vector<HXL3_v_node*> HXL3_find_open_ring(HXL3_v_node& last, const HXL3_linked_nodes& linked);
struct HXL3_impossible {
  std::vector<HXL3_v_node*> few;
  bool is_proven = false;  // by what they say: no search could find more
};
// A few around one that doesn't hold, where all others do. None where they have a place with it: then all
// have gone there. For one of many it would take too long to look for places further off in a large ring. Of
// some it is known that no place is found for them from where they were drawn.
HXL3_impossible HXL3_find_impossible(HXL3_v_node& unmet, const HXL3_linked_nodes& linked, bool is_one_of_many,
                                     const std::vector<std::vector<HXL3_v_node*>>& without_place);
// Whether one constraint is all that doesn't hold near by, and contradicts a few others: then it is in vain
// to search for a place of all.
bool HXL3_is_one_held_off(const HXL3_linked_nodes& linked);
// The same of points that are drawn as they hold, but for one length that others tell: then only by chance
// would another place fit it.
bool HXL3_is_one_length_too_many(const HXL3_linked_nodes& linked);
