#pragma once

// Callbacks of the solver. Its handles of geometry and dimensions are elements and dimensions of the engine.

#include <exception>
#include <utility>

#include "engine/host.h"
#include "facade/solver.h"

inline eng_n* element_at(void* geometry) { return static_cast<eng_n*>(geometry); }
inline eng_d* dimension_at(void* dimension) { return static_cast<eng_d*>(dimension); }

// Calls a function that may call the host. An exception must not pass through the solver: it is stored, and
// from then on the neutral value is returned.
template <typename Result, typename Function>
Result call_without_throwing(Result neutral, Function&& function) {
  if (pending_error::exists()) return neutral;
  try {
    return std::forward<Function>(function)();
  } catch (...) {
    pending_error::store(std::current_exception());
    return neutral;
  }
}
