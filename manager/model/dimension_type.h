#pragma once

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

constexpr std::int32_t HXL3_dimension_type_class(std::int32_t type) {
  switch (type) {
    case HXL3_DISTANCE:
    case HXL3_CONCENTRIC:
    case HXL3_COINCIDENT:
    case HXL3_TANGENT:
    case HXL3_MEETING:
    case HXL3_BOUNDARY_MEETING:
    case HXL3_IDENTITY: return HXL3_DISTANCE_LIKE;
    case HXL3_ANGLE:
    case HXL3_PARALLEL:
    case HXL3_PERPENDICULAR: return HXL3_ANGLE_LIKE;
    case HXL3_SYMMETRIC:
    case HXL3_STAR_ARM:
    case HXL3_STAR_PLANE: return HXL3_SYMMETRY_LIKE;
    default: return type;
  }
}
