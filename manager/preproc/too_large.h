#pragma once

#include <vector>

class HXL3_d_node;
class HXL3_v_node;
struct HXL3_linked_bodies;

// A distance that asks one end to lie deeper inside of the other than it can, wherever that is, with the
// radii by which it doesn't fit. None where it may.
std::vector<HXL3_v_node*> HXL3_find_too_large(HXL3_d_node& d, const HXL3_linked_bodies& linked);
