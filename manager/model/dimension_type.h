#pragma once

#include <array>
#include <cstdint>

#include "interface/enumerations.h"

// Types that only the manager's own dimensions have. They share one code with HXL3_d_type.
enum HXL3_internal_d_type : std::int32_t {
  HXL3_MEETING = 100,           // axes or centres meet
  HXL3_BOUNDARY_MEETING = 101,  // the same for boundaries
  HXL3_IDENTITY = 102,          // one geometry in the place of the other
  HXL3_STAR_ARM = 103,          // from a geometry to the star of a symmetry
  HXL3_STAR_PLANE = 104,        // from the mirror plane to the star
  HXL3_EQUAL_PARA = 105,        // from a parameter node to the group that shares its parameter
};

// What a rule for a whole family of types applies to. Every other type is a class of its own.
enum HXL3_dimension_class : std::int32_t {
  HXL3_DISTANCE_LIKE = 0,
  HXL3_ANGLE_LIKE = 1,
  HXL3_SYMMETRY_LIKE = 103,
};

// What holds for all dimensions of a type. One without a row is a class of its own, and has none of this.
struct HXL3_dimension_type {
  std::int32_t type;
  std::int32_t type_class = type;
  bool has_value = false;      // which the application gives
  bool is_logical = false;     // says without a value how its ends lie
  int direction_freedoms = 0;  // that it takes from a direction

  static constexpr HXL3_dimension_type of(std::int32_t type);
};

inline constexpr auto HXL3_dimension_types = [] {
  std::array<HXL3_dimension_type, HXL3_EQUAL_PARA + 1> types{};
  for (std::int32_t type = 0; type <= HXL3_EQUAL_PARA; ++type) types[type] = {type};
  for (const HXL3_dimension_type& row : {
           HXL3_dimension_type{HXL3_DISTANCE, HXL3_DISTANCE_LIKE, true},
           {HXL3_RADIUS, HXL3_RADIUS, true},
           {HXL3_CONCENTRIC, HXL3_DISTANCE_LIKE, false, true},
           {HXL3_COINCIDENT, HXL3_DISTANCE_LIKE, false, true},
           {HXL3_TANGENT, HXL3_DISTANCE_LIKE, false, true},
           {HXL3_MEETING, HXL3_DISTANCE_LIKE, false, true},
           {HXL3_BOUNDARY_MEETING, HXL3_DISTANCE_LIKE, false, true},
           {HXL3_IDENTITY, HXL3_DISTANCE_LIKE},
           {HXL3_ANGLE, HXL3_ANGLE_LIKE, true, false, 1},
           {HXL3_PARALLEL, HXL3_ANGLE_LIKE, false, true, 2},
           {HXL3_PERPENDICULAR, HXL3_ANGLE_LIKE, false, true, 1},
           {HXL3_SYMMETRIC, HXL3_SYMMETRY_LIKE, false, true},
           {HXL3_STAR_ARM, HXL3_SYMMETRY_LIKE, false, true},
           {HXL3_STAR_PLANE, HXL3_SYMMETRY_LIKE, false, true},
       })
    types[row.type] = row;
  return types;
}();

constexpr HXL3_dimension_type HXL3_dimension_type::of(std::int32_t type) {
  const bool has_row = type >= 0 && type <= HXL3_EQUAL_PARA;  // an application may answer anything
  return has_row ? HXL3_dimension_types[type] : HXL3_dimension_type{type};
}
constexpr std::int32_t HXL3_dimension_type_class(std::int32_t type) {
  return HXL3_dimension_type::of(type).type_class;
}
