/*
 * Measures how far a system is from being solved, in multiples of the tolerances or as a sum of
 * squares, and gives the limits by which an iteration can be judged finished or stuck.
 */
#include "numeric/convergence.h"

#include <algorithm>
#include <cmath>

#include "foundation/thresholds.h"
#include "foundation/tolerance.h"

double HXL3_greatest_error(const HXL3_subdiagram& system) {
  const HXL3_globals& settings = HXL3_current_globals();
  const double angle_tolerance = settings.angular_resolution * system.length_per_radian();
  double greatest = 0.0, square = 0.0;
  const HXL3_subdiagram::equation* last = nullptr;
  for (const HXL3_subdiagram::equation& equation : system.equations()) {
    const double error =
        equation.residual / (equation.is_angle ? angle_tolerance : settings.linear_resolution);
    // Only neighbouring equations of one row are combined: errors of 0.6 and 0.8 tolerances give
    // 1, which still holds, while in separate rows the greatest would be 0.8.
    const bool is_continued = last && last->row == equation.row && last->is_angle == equation.is_angle;
    square = error * error + (is_continued ? square : 0.0);
    greatest = std::max(greatest, square);
    last = &equation;
  }
  return std::sqrt(greatest);
}

// A thousandth of the tolerance. In a large model, rounding leaves more: it grows with the model size, and so
// does the numeric length tolerance.
double HXL3_rounding_error() {
  const HXL3_globals& settings = HXL3_current_globals();
  // The second term takes over when the numeric tolerance exceeds a fiftieth of the linear
  // resolution: at a tenth it gives 0.005.
  return std::max(1e-3, 0.05 * settings.numeric_length_tolerance / settings.linear_resolution);
}

double HXL3_squared_residuals(std::span<const HXL3_subdiagram::equation> equations) {
  double sum = 0.0;
  for (const HXL3_subdiagram::equation& each : equations) sum += each.residual * each.residual;
  return sum;
}

bool HXL3_are_near_fold(double squared_residuals, double size) {
  return std::sqrt(squared_residuals) < HXL3_noticeable * HXL3_noticeable * size;
}
