/*
 * Reads the clock at both ends of a scope and reports the difference under the names of all open
 * scopes. Timers must end in the reverse order of their start, since each pops the last name.
 */
#include "foundation/timer.h"

#include <cstdint>
#include <ranges>
#include <string>

void HXL3_timer::start(HXL3_timer_registry& current, const char* name) {
  registry = &current;
  registry->open_scopes.push_back(name);
  registry->clock(&start_seconds, &start_milliseconds);
}

void HXL3_timer::stop() {
  // The application may have removed its functions in the meantime.
  if (registry->clock != nullptr && registry->report != nullptr) report();
  // After the report, which still lists this scope, and also when there was none.
  registry->open_scopes.pop_back();
}

void HXL3_timer::report() const {
  int seconds = 0, milliseconds = 0;
  registry->clock(&seconds, &milliseconds);
  // From 5 s 900 ms to 7 s 100 ms: 2000 + 100 - 900 = 1200.
  const std::int64_t elapsed =
      (std::int64_t{seconds} - start_seconds) * 1000 + milliseconds - start_milliseconds;

  // All open scopes, the innermost first.
  std::string text;
  for (const char* const name : registry->open_scopes | std::views::reverse)
    text.append(text.empty() ? "" : " - ").append(name);
  text.insert(0, "HXL3_timer <");
  registry->report(text.c_str(), static_cast<int>(elapsed));
}
