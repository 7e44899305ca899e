#pragma once

#include <algorithm>
#include <cmath>

// Wraps a parameter into the period between two bounds, given in either order. Values less than the tolerance
// above the lower bound are moved to the upper end.
inline double HXL3_wrap_periodic(double parameter, double bound_1, double bound_2, double tolerance) {
  if (bound_1 == bound_2) return parameter;
  const double low = std::min(bound_1, bound_2), period = std::abs(bound_2 - bound_1);
  double offset = std::fmod(parameter - low, period);
  if (offset < 0) offset += period;
  if (offset < tolerance) offset += period;
  return low + offset;
}

// Sample `index` of a range with `count` equal steps. A closed range also has a sample at its upper end.
// Returns false and leaves the parameter unchanged after the last sample.
inline bool HXL3_sample_parameter(double& parameter, int index, int count, bool closed, double low,
                                  double high) {
  if (index < 0 || index >= count + closed) return false;
  parameter = low + index * (high - low) / count;
  return true;
}
