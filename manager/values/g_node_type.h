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
constexpr std::uint32_t HXL3_kind_bit(HXL3_g_node_type type) {
  switch (type) {
    case HXL3_g_node_type::point: return 0x1;
    case HXL3_g_node_type::line: return 0x2;
    case HXL3_g_node_type::circle: return 0x4;
    case HXL3_g_node_type::plane: return 0x8;
    case HXL3_g_node_type::cylinder: return 0x10;
    case HXL3_g_node_type::sphere: return 0x20;
    case HXL3_g_node_type::sweep_surface: return 0x40;
    case HXL3_g_node_type::parametric_curve: return 0x80;
    case HXL3_g_node_type::spline_curve: return 0x100;
    case HXL3_g_node_type::parametric_surface: return 0x200;
    case HXL3_g_node_type::torus: return 0x400;
    case HXL3_g_node_type::cone: return 0x800;
    case HXL3_g_node_type::ellipse: return 0x1000;
    case HXL3_g_node_type::set: return 0x2000;
    case HXL3_g_node_type::variable: return 0x4000;
    case HXL3_g_node_type::none: break;
  }
  return 0x8000;
}

// Those that have an axis of no end.
inline constexpr std::uint32_t HXL3_axial_kinds =
    HXL3_kind_bit(HXL3_g_node_type::line) | HXL3_kind_bit(HXL3_g_node_type::cylinder);
