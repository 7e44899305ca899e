/*
 * Applies the quotient rule twice to get the second derivative of a curve's unit tangent, or zero
 * when the speed is zero.
 */
#include "values/curve_tangent.h"

HXL3_vec_3d HXL3_tangent_second_derivative(const HXL3_curve_tangent& at, const HXL3_vec_3d& third) {
  if (at.speed == 0.0) return {};
  const HXL3_vec_3d a = at.second / at.speed;
  const HXL3_vec_3d b = third / at.speed;
  const double along_a = dot(a, at.tangent);
  const double along_b = dot(b, at.tangent);
  return b - 2.0 * along_a * a + (3.0 * along_a * along_a - dot(a, a) - along_b) * at.tangent;
}
