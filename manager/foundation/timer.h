#pragma once

#include <vector>

#include "foundation/globals.h"

// The clock and report functions of the application (HXL3_set_profiler).
class HXL3_timer_registry {
 public:
  void (*clock)(int* seconds, int* milliseconds) = nullptr;
  void (*report)(const char* text, int milliseconds) = nullptr;

  std::vector<const char*> open_scopes;  // the innermost last
};

// Measures the time of a scope, when the application has installed its functions.
class HXL3_timer {
 public:
  // The name, "class::member", must outlive the timer.
  explicit HXL3_timer(const char* name) {
    HXL3_timer_registry* const current = HXL3_current_globals().timer_registry;
    if (current != nullptr && current->clock != nullptr && current->report != nullptr) start(*current, name);
  }
  ~HXL3_timer() {
    if (registry != nullptr) stop();
  }
  HXL3_timer(const HXL3_timer&) = delete;
  HXL3_timer& operator=(const HXL3_timer&) = delete;

 private:
  void start(HXL3_timer_registry& current, const char* name);
  void stop();
  void report() const;

  HXL3_timer_registry* registry = nullptr;  // null when nothing is recorded
  int start_seconds = 0;
  int start_milliseconds = 0;
};
