#pragma once

#include <vector>

class HXL3_d_node;
class HXL3_v_node;
struct HXL3_linked_bodies;

// A distance may require one geometry to lie deeper inside the other than there is room. Then this returns
// the distance and the radii that make it impossible, otherwise nothing.
std::vector<HXL3_v_node*> HXL3_find_too_large(HXL3_d_node& d, const HXL3_linked_bodies& linked);
