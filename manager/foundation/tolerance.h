#pragma once

#include <algorithm>
#include <cmath>
#include <numbers>

#include "foundation/globals.h"

// Comparisons within the resolutions of the current system.

inline bool HXL3_is_zero_length(double x) { return std::abs(x) < HXL3_linear_resolution(); }
inline bool HXL3_is_zero_angle(double x) { return std::abs(x) < HXL3_angular_resolution(); }
inline bool HXL3_equal_lengths(double a, double b) { return HXL3_is_zero_length(a - b); }
inline bool HXL3_equal_angles(double a, double b) {  // up to full turns
  const double full_turn = 2.0 * std::numbers::pi;
  const double rest = std::fmod(std::abs(a - b), full_turn);
  return HXL3_is_zero_angle(std::min(rest, full_turn - rest));
}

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

// Other resolutions, as long as it lives.
class HXL3_saved_resolutions {
 public:
  HXL3_saved_resolutions(double linear, double angular) {
    settings_.linear_resolution = linear;
    settings_.angular_resolution = angular;
  }
  ~HXL3_saved_resolutions() {
    settings_.linear_resolution = linear_;
    settings_.angular_resolution = angular_;
  }
  HXL3_saved_resolutions(const HXL3_saved_resolutions&) = delete;
  HXL3_saved_resolutions& operator=(const HXL3_saved_resolutions&) = delete;

 private:
  HXL3_globals& settings_ = HXL3_current_globals();
  const double linear_ = settings_.linear_resolution;
  const double angular_ = settings_.angular_resolution;
};
