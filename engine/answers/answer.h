#pragma once

// How the engine answers the solver. Handles of the solver's objects are elements and dimensions.

#include <exception>
#include <utility>

#include "engine/host.h"
#include "facade/solver.h"

inline eng_n* element_at(void* geometry) { return static_cast<eng_n*>(geometry); }
inline eng_d* dimension_at(void* dimension) { return static_cast<eng_d*>(dimension); }

// Asks where a function of the host may be called. What that throws must not pass through the solver: it
// waits, and from then on the answer is the neutral one.
template <typename Result, typename Ask>
Result answer(Result neutral, Ask&& ask) {
  if (waiting_error::exists()) return neutral;
  try {
    return std::forward<Ask>(ask)();
  } catch (...) {
    waiting_error::keep(std::current_exception());
    return neutral;
  }
}
