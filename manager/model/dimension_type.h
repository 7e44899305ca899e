#pragma once

#include <array>
#include <cstdint>
#include <initializer_list>

#include "interface/enumerations.h"

class HXL3_geometry;

// Types of internal dimensions, in the same range of numbers as HXL3_d_type.
enum HXL3_internal_d_type : std::int32_t {
  HXL3_SHARED_PARAMETER = 105,  // fixes a parameter of a parameter node
};

// Groups of types that are treated alike. Any other type is a class of its own.
enum HXL3_dimension_class : std::int32_t {
  HXL3_DISTANCE_LIKE = 0,
  HXL3_ANGLE_LIKE = 1,
};

// Properties of a dimension type. The defaults apply to types without a row in the table.
struct HXL3_dimension_type {
  std::int32_t type;
  std::int32_t type_class = type;
  bool has_value = false;      // given by the application
  bool is_logical = false;     // a geometric constraint without a value
  int direction_freedoms = 0;  // rotational freedoms that it removes
  bool is_graph_edge = false;  // of the graph from which the construction plan is made (HXL3_body_graph)
  // The residual, as a length. Distances and angles have their own functions.
  double (*error)(const HXL3_geometry&, const HXL3_geometry&, double target) = nullptr;

  static constexpr HXL3_dimension_type of(std::int32_t type);
};

double HXL3_radius_difference(const HXL3_geometry& g1, const HXL3_geometry& g2, double);

inline constexpr auto HXL3_dimension_types = [] {
  std::array<HXL3_dimension_type, HXL3_SHARED_PARAMETER + 1> types{};
  for (std::int32_t type = 0; type <= HXL3_SHARED_PARAMETER; ++type) types[type] = {.type = type};
  constexpr bool yes = true, no = false;
  // clang-format off
  for (const HXL3_dimension_type& row : std::initializer_list<HXL3_dimension_type>{
    // type                 class                   value logical directions edge    error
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
  // an application may return an invalid type
  const bool has_row = type >= 0 && type <= HXL3_SHARED_PARAMETER;
  return has_row ? HXL3_dimension_types[type] : HXL3_dimension_type{.type = type};
}
constexpr std::int32_t HXL3_dimension_type_class(std::int32_t type) {
  return HXL3_dimension_type::of(type).type_class;
}
