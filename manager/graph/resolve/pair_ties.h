#pragma once

#include <cstdint>
#include <span>
#include <vector>

class HXL3_g_node;
class HXL3_geometry;

// A dimension that two geometries of one piece fulfil.
struct HXL3_pair_tie {
  std::int32_t type;  // HXL3_d_type or HXL3_internal_d_type
  int freedoms;       // that it takes
};

// The dimensions that will hold two geometries to each other once they are placed: first that between their
// directions, which is the only one if one of them stands for its direction alone. So far, only what the
// constraints say of the directions is known.
std::vector<HXL3_pair_tie> HXL3_ties_to_find_between(const HXL3_g_node& a, const HXL3_g_node& b,
                                                     bool only_directions);

// A geometry of a body, held from outside: as a whole, or only in its direction.
struct HXL3_held_geometry {
  const HXL3_geometry* geometry;
  bool only_direction = false;
};

// How many of its six motions a body loses when these are held.
int HXL3_motions_held_by(std::span<const HXL3_held_geometry> held);
