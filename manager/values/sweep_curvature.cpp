/*
 * Finds a second derivative of the profile that stays usable on straight pieces. Samples just
 * beside t are enough when neither is straight. Otherwise the nearest curved places both ways are
 * joined by a very large circle, which gives the direction, while the length is interpolated
 * between them.
 */
#include <cmath>

#include "foundation/tolerance.h"
#include "model/geometry.h"
#include "values/swp_3d.h"

namespace {

bool is_straight(const HXL3_vec_3d& second, const HXL3_parameter_range& range) {
  // The squared range turns this into the derivative by a parameter from 0 to 1, so the length of
  // the range doesn't matter.
  return length(second) * range.length() * range.length() < HXL3_angular_resolution();
}

// The first parameter from t on, upwards or downwards, at which the profile is curved.
std::optional<double> next_curved_parameter(const HXL3_swp_3d& sweep, double t, double sense) {
  const HXL3_parameter_range range = sweep.parameter_range();
  const auto is_curved = [&](double at) { return !is_straight(sweep.evaluate(at).second, range); };
  const double to_end = range.periodic ? range.length() : sense > 0 ? range.high - t : t - range.low;
  // Passes of 10, 100, 1000 and 10000 steps. A finer one runs only when the coarser ones met no
  // curved sample.
  for (int steps = 10; steps <= 10000; steps *= 10)
    for (int k = 1; k <= steps; ++k) {
      double straight = t + sense * to_end * (k - 1) / steps, curved = t + sense * to_end * k / steps;
      if (!is_curved(curved)) continue;
      // Bisection moves `curved` only onto curved samples, so the result has passed the test.
      while (std::abs(curved - straight) > 1000 * HXL3_singular * range.length()) {
        const double middle = 0.5 * (straight + curved);
        (is_curved(middle) ? curved : straight) = middle;
      }
      return curved;
    }
  return std::nullopt;
}

}  // namespace

std::optional<HXL3_vec_3d> HXL3_swp_3d::curvature_vector(double t) const {
  const HXL3_parameter_range range = parameter_range();
  const double step = 10 * HXL3_singular * range.length();
  const HXL3_vec_3d after = evaluate(t + step).second, before = evaluate(t - step).second;
  if (!is_straight(after, range) && !is_straight(before, range)) {
    const HXL3_vec_3d sum = after + before;
    return is_straight(sum, range) ? 0.5 * after : sum;  // at a point of inflection the two sides cancel
  }

  const std::optional<double> upper = next_curved_parameter(*this, t, 1);
  const std::optional<double> lower = next_curved_parameter(*this, t, -1);
  if (!upper || !lower) return std::nullopt;
  const HXL3_curve_evaluation a = evaluate(*upper), b = evaluate(*lower);
  const HXL3_vec_3d chord = a.point - b.point;
  if (length(chord) < HXL3_linear_resolution()) return a.second;
  HXL3_dir_3d normal;
  if (unit_normal(unit(chord), direction, normal) < HXL3_singular) return a.second;
  // The two places bend to opposite sides, so no single circle suits both.
  if (dot(normal, a.second) * dot(normal, b.second) < 0) return a.second;
  if (dot(normal, a.second) < 0) normal = -normal;

  // The curvature of a very large circle through both points.
  const double radius = 0.5 * HXL3_current_globals().numeric_length_tolerance / HXL3_singular;
  const HXL3_vec_3d centre = 0.5 * (a.point + b.point) + radius * normal;
  // Neither parameter is wrapped, so this also works across the seam of a periodic range. Lengths
  // 2 at the lower and 6 at the upper place give 3 for a share of 0.25.
  const double share = (t - *lower) / (*upper - *lower);
  const double size = length(b.second) + share * (length(a.second) - length(b.second));
  return size * unit(centre - (b.point + share * chord));
}
