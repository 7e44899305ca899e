/*
 * Measures how independent two or three gradients are; the result is 0 when one of them has no
 * shape.
 */
#include "resolve_single/gradient.h"

#include <utility>

using form = HXL3_gradient::form;

double HXL3_gradient_independence(const HXL3_gradient& a, const HXL3_gradient& b) {
  if (a.shape == form::none || b.shape == form::none) return 0.0;
  // Unit directions 30 degrees apart give 0.5 for equal shapes and about 0.87 for different ones.
  return a.shape == b.shape ? length(cross(a.direction, b.direction))
                            : std::abs(dot(a.direction, b.direction));
}

double HXL3_gradient_independence(const HXL3_gradient& a, const HXL3_gradient& b, const HXL3_gradient& c) {
  if (a.shape == form::none || b.shape == form::none || c.shape == form::none) return 0.0;
  return std::abs(dot(cross(a.direction, b.direction), c.direction));
}
