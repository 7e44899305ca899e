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

// For every value that evaluates as a curve: the profile of a sweep too.
template <typename Curve>
HXL3_curve_tangent evaluate_tangent(const Curve& curve, double t,
                                    HXL3_discontinuity_side side = HXL3_DS_UPPER) {
  HXL3_curve_tangent result{curve.evaluate(t, side), {}, {}, 0.0};
  result.speed = normalise(result.first, result.tangent);
  result.tangent_change = HXL3_project_out_direction(result.tangent, result.speed, result.second);
  return result;
}

// By a difference, since curves answer only two derivatives. The step balances rounding against the change
// over it.
template <typename Curve>
HXL3_vec_3d HXL3_third_derivative(const Curve& curve, double t) {
  const HXL3_parameter_range range = curve.parameter_range();
  double step = range.tolerance() / std::sqrt(HXL3_singular);
  if (!range.periodic && t + step > range.high) step = -step;
  return (curve.evaluate(t + step, HXL3_DS_UPPER).second - curve.evaluate(t, HXL3_DS_UPPER).second) / step;
}

// The second derivative of the unit tangent, from the third derivative of the curve.
HXL3_vec_3d HXL3_tangent_second_derivative(const HXL3_curve_tangent& at, const HXL3_vec_3d& third);
