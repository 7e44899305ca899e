#pragma once

#include <cstdint>

class HXL3_d_node;
class HXL3_g_node;

// Whether a constraint says what the graph knows already.

// Whether the two geometries now stand to each other as the constraint asks. An angle never counts.
bool HXL3_constraint_satisfied(const HXL3_g_node& a, const HXL3_g_node& b, const HXL3_d_node& d);

// Whether it makes no difference to a constraint which of two pairs of geometry it joins, as they now stand.
enum class HXL3_measured : std::int32_t { distance_and_angle, distance, angle };
bool HXL3_pairs_measure_alike(const HXL3_g_node& a1, const HXL3_g_node& b1, const HXL3_g_node& a2,
                              const HXL3_g_node& b2, HXL3_measured what);

enum class HXL3_repetition : std::int32_t {
  none,
  of_constraint,      // another constraint says the same
  of_fixed_geometry,  // both ends are held by fixed geometry that stands as the constraint asks
};
// Looks among the geometry that is identical to an end, or parallel to it if the constraint concerns
// directions alone.
HXL3_repetition HXL3_implied_through_group(HXL3_d_node& d);
