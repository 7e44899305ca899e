#pragma once

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <cstddef>
#include <limits>
#include <vector>

// Keeps freed memory in the process. Otherwise large models would include the time in which the system
// provides fresh pages, and small ones would not.
inline void keep_memory() {
  constexpr std::size_t enough = std::size_t(1) << 30;
  mallopt(M_MMAP_MAX, 0);
  mallopt(M_TRIM_THRESHOLD, std::numeric_limits<int>::max());
  benchmark::DoNotOptimize(std::vector<char>(enough, 1).data());
}
