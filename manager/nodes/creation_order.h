#pragma once

#include <tuple>

class HXL3_d_node;
struct HXL3_node_lists;

// Puts all lists in the order in which their nodes were made, the newest first, as in a new system. What an
// evaluation finds mustn't depend on those before it, which have left them in another one. Nor does it depend
// on the order of constraints, which follow the geometry that they join.
void HXL3_restore_creation_order(HXL3_node_lists& lists);
// Constraints come as the geometry does that they join: in which order these were mated says nothing about
// where all belong.
std::tuple<int, int, int, int> HXL3_order_key(const HXL3_d_node& d);
