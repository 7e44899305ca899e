#pragma once

#include <cstdint>

// The kind of a value, a geometry or a geometry node.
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

// For sets of kinds.
constexpr std::uint32_t HXL3_kind_bit(HXL3_g_node_type type) { return 1u << static_cast<int>(type); }

// The kinds that are infinite along an axis.
inline constexpr std::uint32_t HXL3_axial_kinds =
    HXL3_kind_bit(HXL3_g_node_type::line) | HXL3_kind_bit(HXL3_g_node_type::cylinder);
