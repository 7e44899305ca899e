#pragma once

#include <cmath>

#include "foundation/globals.h"

// Comparisons within the resolutions of the current system.

inline bool HXL3_is_zero_length(double x) { return std::abs(x) < HXL3_linear_resolution(); }
inline bool HXL3_is_zero_angle(double x) { return std::abs(x) < HXL3_angular_resolution(); }
inline bool HXL3_equal_lengths(double a, double b) { return HXL3_is_zero_length(a - b); }

// The sign, or 0 within a tenth of the resolution: searches are that much more exact.
inline int HXL3_length_sign(double x) {
  const double least = 0.1 * HXL3_linear_resolution();
  return (x > least) - (x < -least);
}

// Whether a signed distance is negative beyond rounding. Points on the border, which are frequent, count as
// in front.
inline bool HXL3_is_behind(double distance) { return HXL3_length_sign(distance) < 0; }
