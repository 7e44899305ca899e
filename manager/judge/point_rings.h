#pragma once

#include <vector>

class HXL3_basic_g_node;
class HXL3_v_node;

// Distances between points, round in a ring through their bodies. It is open where one of them is longer than
// all others together: then there is no place, and each takes part. Any other has one, however straight it
// lies, and so has a chain with loose ends.
enum class HXL3_ring_kind { none, open, closing };
HXL3_ring_kind HXL3_kind_of_ring(const std::vector<HXL3_v_node*>& some);
