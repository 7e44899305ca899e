#pragma once

#include <cstdint>

// What kind of thing a value, a geometry or a geometry node is. One code space for all three, so that a value
// can be asked for its kind and solved by the same dispatch as the node that holds its geometry.
enum class HXL3_g_node_type : std::int32_t {
  point = 0,
  line = 1,
  circle = 2,
  ellipse = 3,
  plane = 4,
  cylinder = 5,
  sphere = 6,
  torus = 7,
  cone = 8,
  parametric_curve = 9,
  spline_curve = 10,
  sweep_surface = 12,
  parametric_surface = 13,
  set = 14,
  variable = 15,
  none = 16,
};

// The set of kinds as bits, for tests such as "has a direction" that hold for several kinds.
constexpr std::uint32_t HXL3_kind_bit(HXL3_g_node_type type) { return 1u << static_cast<int>(type); }

// Those that have an axis of no end.
inline constexpr std::uint32_t HXL3_axial_kinds =
    HXL3_kind_bit(HXL3_g_node_type::line) | HXL3_kind_bit(HXL3_g_node_type::cylinder);
