#pragma once

#include <utility>

#include "foundation/stack.h"

// Where a depth-first walk goes next: what the last node has appended comes first, in the order of appending.
// Kept here and not in nested calls, since models hold chains of many thousand nodes.
template <typename Step>
class HXL3_steps_ahead {
 public:
  void append(Step step) { steps_.append(step); }

  // An empty step when there are none left.
  Step take() {
    for (int i = taken_from_, j = steps_.count() - 1; i < j; ++i, --j) std::swap(steps_[i], steps_[j]);
    const Step next = steps_.pop();
    taken_from_ = steps_.count();
    return next;
  }

 private:
  HXL3_stack<Step> steps_;
  int taken_from_ = 0;  // above it stands what was appended since
};
