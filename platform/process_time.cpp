/*
 * Measures processor time, on Windows as the sum of kernel and user time, elsewhere by std::clock.
 */
#include "platform/process_time.h"

#ifdef _WIN32
#define WIN32_LEAN_AND_MEAN
#include <windows.h>
#else
#include <ctime>
#endif

std::int64_t HXL3_process_time() {
#ifdef _WIN32
  // On Windows, std::clock measures wall-clock time.
  FILETIME created, ended, in_system, in_process;
  GetProcessTimes(GetCurrentProcess(), &created, &ended, &in_system, &in_process);
  const auto milliseconds = [](const FILETIME& time) {
    // A FILETIME counts steps of 100 ns, 10000 to the millisecond.
    return ((static_cast<std::int64_t>(time.dwHighDateTime) << 32) + time.dwLowDateTime) / 10000;
  };
  return milliseconds(in_system) + milliseconds(in_process);
#else
  // Multiplied first, so that fractions of a second survive the division.
  return static_cast<std::int64_t>(std::clock()) * 1000 / CLOCKS_PER_SEC;
#endif
}
