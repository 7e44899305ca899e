#pragma once

#include <algorithm>
#include <cmath>
#include <numbers>

#include "foundation/globals.h"

// Comparisons within the resolutions of the current system.

inline bool HXL3_is_zero_length(double x) { return std::abs(x) < HXL3_linear_resolution(); }
inline bool HXL3_is_zero_angle(double x) { return std::abs(x) < HXL3_angular_resolution(); }
inline bool HXL3_equal_lengths(double a, double b) { return HXL3_is_zero_length(a - b); }

// The sign, or 0 well within the resolution.
inline int HXL3_sign_beyond(double x, double resolution) {
  return (x > 0.1 * resolution) - (x < -0.1 * resolution);
}
inline int HXL3_length_sign(double x) { return HXL3_sign_beyond(x, HXL3_linear_resolution()); }
inline int HXL3_angle_sign(double x) { return HXL3_sign_beyond(x, HXL3_angular_resolution()); }

// Which of two sides a length or a cosine lies on. What lies between them, as it often does by construction,
// isn't behind or turned: rounding must not choose.
inline bool HXL3_is_behind(double way) { return HXL3_length_sign(way) < 0; }
inline bool HXL3_is_turned(double cosine) { return HXL3_angle_sign(cosine) < 0; }
