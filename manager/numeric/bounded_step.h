#pragma once

#include <algorithm>
#include <span>

#include "numeric/normal_equations.h"

// Finds a step that takes no unknown out of its range, or past a corner of a curve: an unknown that is at its
// bound, and would cross it, is held there, and the step is found anew (an active set of bounds). Beside
// these, the given unknowns are held; none: all are free. An unknown that isn't at its bound yet may still
// cross it, up to HXL3_subdiagram::limit_step.
void HXL3_find_bounded_step(const HXL3_subdiagram& system, HXL3_normal_equations& normal,
                            std::span<const char> held, std::span<const double> step, auto find) {
  std::ranges::fill(normal.held(), false);
  std::ranges::copy(held, normal.held().begin());
  do find();
  while (system.hold_at_limits(step.data(), normal.held()));
}
