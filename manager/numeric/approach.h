#pragma once

#include <limits>

#include "foundation/thresholds.h"

enum class HXL3_approached {
  there,
  blocked,  // the steps can't make up for what is asked
  astray,   // if it leads anywhere, that is far off
  not_yet
};

// Newton's method to a place near by, where every step is much shorter than the last one. `propose` finds the
// next step and answers its length, `judge` hears of that and whether it is shorter, and `take` answers
// whether the equations are defined there.
HXL3_approached HXL3_approach(auto propose, auto judge, auto take) {
  double last = std::numeric_limits<double>::infinity();
  for (int i = 0; i < HXL3_most_steps; ++i) {
    const double way = propose();
    const bool is_shorter = way <= HXL3_shrinking * last;
    if (const HXL3_approached now = judge(way, is_shorter); now != HXL3_approached::not_yet) return now;
    if (!is_shorter || !take()) break;
    last = way;
  }
  return HXL3_approached::astray;
}
