#pragma once

#include <cstdint>

#include "values/g_node_type.h"

// The kinds of geometry that a system has ever had, including internal geometry, and whether any dimension
// has stored a help point. Passes that only concern other kinds are skipped: most models have many geometries
// of few kinds.
class HXL3_kinds_seen {
 public:
  static constexpr std::uint32_t evaluated =
      HXL3_kind_bit(HXL3_g_node_type::parametric_curve) | HXL3_kind_bit(HXL3_g_node_type::spline_curve) |
      HXL3_kind_bit(HXL3_g_node_type::sweep_surface) | HXL3_kind_bit(HXL3_g_node_type::parametric_surface);

  void note_geometry(HXL3_g_node_type kind) { geometry_ |= HXL3_kind_bit(kind); }
  bool has_geometry(std::uint32_t kinds) const { return (geometry_ & kinds) != 0; }

  void note_help_points() { has_help_points_ = true; }
  bool has_help_points() const { return has_help_points_; }

 private:
  std::uint32_t geometry_ = 0;
  bool has_help_points_ = false;
};
