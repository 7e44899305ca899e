#pragma once

#include <array>
#include <cstdint>
#include <initializer_list>

#include "interface/enumerations.h"

class HXL3_geometry;

// Types that only the manager's own dimensions have. They share one code with HXL3_d_type.
enum HXL3_internal_d_type : std::int32_t {
  HXL3_SHARED_PARAMETER = 105,  // from a parameter node to the group that shares its parameter
};

// What a rule for a whole family of types applies to. Every other type is a class of its own.
enum HXL3_dimension_class : std::int32_t {
  HXL3_DISTANCE_LIKE = 0,
  HXL3_ANGLE_LIKE = 1,
};

// What holds for all dimensions of a type. One without a row is a class of its own, and has none of this.
struct HXL3_dimension_type {
  std::int32_t type;
  std::int32_t type_class = type;
  bool has_value = false;      // which the application gives
  bool is_logical = false;     // says without a value how its ends lie
  int direction_freedoms = 0;  // that it takes from a direction
  bool goes_outward = false;   // known geometry places what it leads to at once (order/construction_plan.h)
  // What is left until it holds, as a length. Distances and angles are measured, each in its own way.
  double (*error)(const HXL3_geometry&, const HXL3_geometry&, double asked) = nullptr;

  static constexpr HXL3_dimension_type of(std::int32_t type);
};

double HXL3_radius_difference(const HXL3_geometry& g1, const HXL3_geometry& g2, double);

inline constexpr auto HXL3_dimension_types = [] {
  std::array<HXL3_dimension_type, HXL3_SHARED_PARAMETER + 1> types{};
  for (std::int32_t type = 0; type <= HXL3_SHARED_PARAMETER; ++type) types[type] = {.type = type};
  constexpr bool yes = true, no = false;
  // clang-format off
  for (const HXL3_dimension_type& row : std::initializer_list<HXL3_dimension_type>{
    // type                 class                   value logical directions outward error
    {HXL3_DISTANCE,         HXL3_DISTANCE_LIKE,     yes,  no,     0,         yes},
    {HXL3_CONCENTRIC,       HXL3_DISTANCE_LIKE,     no,   yes,    0,         yes},
    {HXL3_COINCIDENT,       HXL3_DISTANCE_LIKE,     no,   yes,    0,         yes},
    {HXL3_TANGENT,          HXL3_DISTANCE_LIKE,     no,   yes,    0,         yes},
    {HXL3_ANGLE,            HXL3_ANGLE_LIKE,        yes,  no,     1,         yes},
    {HXL3_PARALLEL,         HXL3_ANGLE_LIKE,        no,   yes,    2,         yes},
    {HXL3_PERPENDICULAR,    HXL3_ANGLE_LIKE,        no,   yes,    1,         yes},
    {HXL3_RADIUS,           HXL3_RADIUS,            yes,  no,     0,         no},
    {HXL3_EQUAL_RADIUS,     HXL3_EQUAL_RADIUS,      no,   no,     0,         yes,    HXL3_radius_difference},
    {HXL3_EQUAL_PARAMETER,  HXL3_EQUAL_PARAMETER,   no,   no,     0,         no},
    {HXL3_SHARED_PARAMETER, HXL3_SHARED_PARAMETER,  no,   no,     0,         no},
    {HXL3_SYMMETRIC,        HXL3_SYMMETRIC,         no,   yes,    0,         yes},
  })
    types[row.type] = row;
  // clang-format on
  return types;
}();

constexpr HXL3_dimension_type HXL3_dimension_type::of(std::int32_t type) {
  const bool has_row = type >= 0 && type <= HXL3_SHARED_PARAMETER;  // an application may answer anything
  return has_row ? HXL3_dimension_types[type] : HXL3_dimension_type{.type = type};
}
constexpr std::int32_t HXL3_dimension_type_class(std::int32_t type) {
  return HXL3_dimension_type::of(type).type_class;
}
