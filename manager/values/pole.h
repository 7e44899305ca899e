#pragma once

#include "values/evaluation.h"

// At a pole of a surface, one partial derivative vanishes. Its limit from inside the surface has a direction
// all the same, which rotates with its own parameter as the spokes of a wheel do.
struct HXL3_pole_tangent {
  HXL3_vec_3d now;
  HXL3_vec_3d by_own_parameter;

  // `spoke` is the other partial derivative, and t its parameter, at one end of the range.
  HXL3_pole_tangent(const HXL3_vec_3d& spoke, const HXL3_vec_3d& uv, double t,
                    const HXL3_parameter_range& range)
      : now(t > 0.5 * (range.low + range.high) ? -uv : uv) {
    const double spread = dot(spoke, spoke);
    if (spread > 0.0) by_own_parameter = -dot(uv, uv) / spread * (dot(now, uv) < 0.0 ? -spoke : spoke);
  }
};
