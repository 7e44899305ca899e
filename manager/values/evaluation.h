#pragma once

#include <algorithm>
#include <cmath>

#include "foundation/transform_3d.h"
#include "foundation/vec_3d.h"

// A curve at one parameter: its point and the derivatives there.
struct HXL3_curve_evaluation {
  HXL3_vec_3d point;
  HXL3_vec_3d first;
  HXL3_vec_3d second;
};

inline HXL3_curve_evaluation HXL3_moved(const HXL3_curve_evaluation& at, const HXL3_transform_3d& motion) {
  return {motion.apply_to_point(at.point), motion.apply_to_vector(at.first),
          motion.apply_to_vector(at.second)};
}

// A surface at one (u, v): its point and the partial derivatives there.
struct HXL3_surface_evaluation {
  HXL3_vec_3d point;
  HXL3_vec_3d u;
  HXL3_vec_3d v;
  HXL3_vec_3d uu;
  HXL3_vec_3d uv;
  HXL3_vec_3d vv;
};

inline HXL3_surface_evaluation HXL3_moved(const HXL3_surface_evaluation& at,
                                          const HXL3_transform_3d& motion) {
  return {motion.apply_to_point(at.point), motion.apply_to_vector(at.u),  motion.apply_to_vector(at.v),
          motion.apply_to_vector(at.uu),   motion.apply_to_vector(at.uv), motion.apply_to_vector(at.vv)};
}

struct HXL3_surface_parameters {
  double u = 0.0;
  double v = 0.0;
};

// The domain of a curve, or of one parameter of a surface.
struct HXL3_parameter_range {
  double low = 0.0;
  double high = 0.0;
  bool periodic = true;  // else bounded

  double length() const { return high - low; }
  // From one parameter to another, on a closed curve the shorter way.
  double difference(double from, double to) const {
    return periodic ? std::remainder(to - from, length()) : to - from;
  }
  // Parameters closer than this are the same.
  double tolerance() const { return HXL3_singular * std::max({std::abs(low), std::abs(high), length()}); }
};

// Whether a derivative vanishes, as at a pole: the whole range would be shorter than the resolution.
inline bool HXL3_vanishes(const HXL3_vec_3d& derivative, const HXL3_parameter_range& range) {
  return !(length(derivative) * range.length() >= HXL3_linear_resolution());
}

// Wraps a parameter by whole periods, or clamps it to a bounded range.
inline double HXL3_clamp_or_wrap_parameter(const HXL3_parameter_range& range, double t) {
  if (!range.periodic) return std::clamp(t, range.low, range.high);
  const double wrapped = t - std::floor((t - range.low) / range.length()) * range.length();
  return wrapped < range.high ? std::max(wrapped, range.low) : range.low;  // rounding may leave the range
}
