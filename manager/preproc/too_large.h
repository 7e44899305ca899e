#pragma once

#include <vector>

class HXL3_d_node;
class HXL3_v_node;
struct HXL3_linked_bodies;

// Where a distance asks one geometry to lie deeper inside of the other than there is room: the distance, and
// the radii that make it impossible. None where it is possible.
std::vector<HXL3_v_node*> HXL3_find_too_large(HXL3_d_node& d, const HXL3_linked_bodies& linked);
