#pragma once

#include <limits>

#include "foundation/thresholds.h"

enum class HXL3_newton_end {
  converged,
  blocked,   // no step reduces the residuals
  diverged,  // or the solution is far off
  running
};

// Newton's method for a solution near by: it goes on while each step is much shorter than the last one.
// `find_step` returns the length of the next step, `judge` gets that length and whether it is much shorter,
// and `take_step` returns whether the equations are defined there.
HXL3_newton_end HXL3_iterate_newton(auto find_step, auto judge, auto take_step) {
  double last = std::numeric_limits<double>::infinity();
  for (int i = 0; i < HXL3_max_newton_steps; ++i) {
    const double length = find_step();
    const bool is_shorter = length <= HXL3_newton_contraction * last;
    if (const HXL3_newton_end now = judge(length, is_shorter); now != HXL3_newton_end::running) return now;
    if (!is_shorter || !take_step()) break;
    last = length;
  }
  return HXL3_newton_end::diverged;
}
