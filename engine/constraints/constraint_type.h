#pragma once

// The properties of each type of constraint.

#include <algorithm>
#include <iterator>

#include "engine/constraints/check.h"
#include "engine/constraints/measure.h"
#include "engine/host.h"
#include "interface/enumerations.h"

struct constraint_type {
  ZYR_type_cst type;
  ZYR_code_cst code;      // the host's code
  HXL3_d_type in_solver;  // -1: not for the solver
  const char* name;       // in traces
  bool has_value;         // otherwise it has no target value
  // Measures the constraint. Returns whether the geometry fits, whatever the value is.
  bool (*measure)(eng_d&, measurement&) = nullptr;
  // Then checks the value and sides, and records them.
  dimension_fault (*check)(eng_d&, const measurement&, dimension_check&) = nullptr;

  static const constraint_type& of(ZYR_type_cst type);
  static const constraint_type& with_code(int host_code);  // unknown codes are distances
};

inline constexpr constraint_type constraint_types[] = {
    // clang-format off
    {ZYR_DISTANCE,         ZYR_CODE_DISTANCE,         HXL3_DISTANCE,      "DI", true,  measure_length,      check_length},
    {ZYR_COINCIDENCE,      ZYR_CODE_COINCIDENCE,      HXL3_COINCIDENT,    "CO", false, measure_coincidence, check_alignment},
    {ZYR_PERPENDICULARITY, ZYR_CODE_PERPENDICULARITY, HXL3_PERPENDICULAR, "PE", false, measure_right_angle},
    {ZYR_ANGLE,            ZYR_CODE_ANGLE,            HXL3_ANGLE,         "AN", true,  measure_angle,       check_angle},
    {ZYR_PARALLELISM,      ZYR_CODE_PARALLELISM,      HXL3_PARALLEL,      "PA", false, measure_parallelism, check_alignment},
    {ZYR_TANGENCY,         ZYR_CODE_TANGENCY,         HXL3_TANGENT,       "TA", false, measure_length,      check_tangency},
    {ZYR_FIX,              ZYR_CODE_FIX,              HXL3_d_type(-1),    "",   false},
    {ZYR_NO_CONSTRAINT,    ZYR_CODE_DISTANCE,         HXL3_d_type(-1),    "",   false},
    // clang-format on
};

inline const constraint_type& constraint_type::of(ZYR_type_cst type) {
  const auto found = std::ranges::find(constraint_types, type, &constraint_type::type);
  return found == std::end(constraint_types) ? *std::prev(found) : *found;
}
inline const constraint_type& constraint_type::with_code(int host_code) {
  const auto found = std::ranges::find(constraint_types, host_code, &constraint_type::code);
  return found == std::end(constraint_types) ? constraint_types[0] : *found;
}
