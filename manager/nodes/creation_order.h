#pragma once

#include <tuple>
#include <utility>

class HXL3_basic_g_node;
class HXL3_d_node;
struct HXL3_node_lists;

// Sorts all lists by the creation of their nodes, the newest first, as in a new system. Evaluations change
// the order of the lists, but the result of an evaluation must not depend on earlier evaluations. Constraints
// are sorted by their geometry, so the result doesn't depend on the order in which they were added either.
void HXL3_restore_creation_order(HXL3_node_lists& lists);

// The number of its body, its kind, and its own number: the greater, the newer. Applications often create a
// face of a part only with its first constraint, so the order of the faces counts last.
using HXL3_age = std::tuple<int, int, int>;
HXL3_age HXL3_age_of(HXL3_basic_g_node& node);

// The sort key of a constraint: the ages of the newer and the older geometry at its ends, its type, and its
// own number.
using HXL3_order = std::tuple<HXL3_age, HXL3_age, int, int>;
HXL3_order HXL3_order_key(const HXL3_d_node& d);
