#pragma once

#include <cstdint>

#include "model/dimension_type.h"
#include "values/g_node_type.h"

// Which kinds of geometry and of dimensions a system has ever had, those of the manager included. A pass that
// is about others needn't look for them: most models have few kinds, and many of each.
class HXL3_kinds_seen {
 public:
  static constexpr std::uint32_t round = HXL3_kind_bit(HXL3_g_node_type::circle) |
                                         HXL3_kind_bit(HXL3_g_node_type::cylinder) |
                                         HXL3_kind_bit(HXL3_g_node_type::sphere);
  static constexpr std::uint32_t evaluated =
      HXL3_kind_bit(HXL3_g_node_type::parametric_curve) | HXL3_kind_bit(HXL3_g_node_type::spline_curve) |
      HXL3_kind_bit(HXL3_g_node_type::sweep_surface) | HXL3_kind_bit(HXL3_g_node_type::parametric_surface);

  bool has_rigid_value = false;  // a distance or angle that solving can't change

  void note_geometry(HXL3_g_node_type kind) { geometry_ |= HXL3_kind_bit(kind); }
  void note_dimension(std::int32_t type) { dimensions_ |= bit_of(type); }

  bool has_geometry(std::uint32_t kinds) const { return (geometry_ & kinds) != 0; }
  bool has_dimension(auto... types) const { return (dimensions_ & (bit_of(types) | ...)) != 0; }

 private:
  // No two types have the same remainder.
  static constexpr std::uint64_t bit_of(std::int32_t type) { return std::uint64_t{1} << (type & 63); }

  std::uint32_t geometry_ = 0;
  std::uint64_t dimensions_ = 0;
};
