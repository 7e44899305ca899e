#pragma once

#include <tuple>

class HXL3_d_node;
struct HXL3_node_lists;

// Sorts all lists by the creation of their nodes, the newest first, as in a new system. Evaluations change
// the order of the lists, but the result of an evaluation must not depend on earlier evaluations. Constraints
// are sorted by their geometry, so the result doesn't depend on the order in which they were added either.
void HXL3_restore_creation_order(HXL3_node_lists& lists);
// The sort key of a constraint: the numbers of the newer and the older geometry at its ends, its type, and
// its own number.
std::tuple<int, int, int, int> HXL3_order_key(const HXL3_d_node& d);
