#pragma once

#include <cstdint>

#include "values/g_node_type.h"

class HXL3_d_node;
class HXL3_g_node;
class HXL3_h_node;

// What two geometries must have in common to be the same to a constraint, by the kind of geometry: two
// cylinders their axis and radius, but two lines their axis alone. Bit 0 stands for a direction, bit 1 for a
// radius.
enum class HXL3_search_mask : std::uint32_t {
  direction = 0x1,
  radius = 0x2,  // also for kinds that have no mask of their own
  point = 0x4,
  sphere = 0x6,
  line = 0x9,
  cylinder = 0xb,
  plane = 0x11,
  circle_in_plane = 0x3a,
  circle = 0x3c,
  sweep_surface = 0x41,
  curve = 0x80,
  surface = 0x100,
};

HXL3_search_mask HXL3_search_mask_of_type(HXL3_g_node_type type);

// Whether the dimension gives its ends what the mask says in common.
bool HXL3_matches_search_mask(const HXL3_d_node& d, HXL3_search_mask mask);
// Whether the two have it in common, as far as the relation classes know.
bool HXL3_related_by_mask(const HXL3_g_node& a, HXL3_search_mask mask, const HXL3_g_node& b);
