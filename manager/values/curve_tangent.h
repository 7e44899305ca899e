#pragma once

#include "interface/enumerations.h"
#include "values/evaluation.h"

// A curve at one parameter, with its unit tangent there and the derivative of that.
struct HXL3_curve_tangent : HXL3_curve_evaluation {
  HXL3_dir_3d tangent;
  HXL3_vec_3d tangent_change;
  double speed = 0.0;  // the length of the first derivative

  bool is_defined() const { return speed > HXL3_singular; }
};

// The derivative of the unit vector g / |g|, where `size` is |g| and `change` the derivative of g.
inline HXL3_vec_3d HXL3_project_out_direction(const HXL3_dir_3d& unit_vector, double size,
                                              const HXL3_vec_3d& change) {
  if (size == 0.0) return {};
  const HXL3_vec_3d scaled = change / size;
  return scaled - dot(scaled, unit_vector) * unit_vector;
}

// For all values that are evaluated as a curve, the profile of a sweep included.
template <typename Curve>
HXL3_curve_tangent evaluate_tangent(const Curve& curve, double t,
                                    HXL3_discontinuity_side side = HXL3_DS_UPPER) {
  HXL3_curve_tangent result{curve.evaluate(t, side), {}, {}, 0.0};
  result.speed = normalise(result.first, result.tangent);
  result.tangent_change = HXL3_project_out_direction(result.tangent, result.speed, result.second);
  return result;
}
