#include "numeric/scalar_unknown.h"

#include <cmath>

void HXL3_scalar_unknown::take_step(const double* columns) {
  if (column >= 0) change(change_by(columns));
}

void HXL3_scalar_unknown::change(double by) {
  value += by;
  if (is_reflected) {
    value = range.low + std::abs(std::remainder(value - range.low, 2.0 * range.length()));
    return;
  }
  if (range.high == unlimited) {  // a radius below its bound is reflected there
    if (value < range.low) value = 2.0 * range.low - value;
    return;
  }
  value = HXL3_clamp_or_wrap_parameter(range, value);
  // At a corner, the next evaluation is on the far side.
  if (by != 0.0) side = by > 0.0 ? HXL3_DS_UPPER : HXL3_DS_LOWER;
}

double HXL3_scalar_unknown::part_within_range(const double* columns) const {
  const double change = change_by(columns);
  if (change == 0.0 || range.periodic || is_reflected) return 1.0;
  return ((change > 0.0 ? range.high : range.low) - value) / change;
}
