// The steps of a session with mixed models of several sizes: build, evaluate, add a point, change a distance,
// delete the point. Columns are seconds per step. `bytes` is the memory of the manager per geometry,
// constraints included.

#include <benchmark/benchmark.h>
#include <malloc.h>

#include <ctime>

#include "mixed_model.h"

namespace {

std::size_t bytes_in_use() {
  const struct mallinfo2 heap = mallinfo2();
  return heap.uordblks + heap.hblkhd;
}

void model(benchmark::State& state, bool has_only_bodies) {
  const int n = static_cast<int>(state.range(0));
  const auto time = [&state](const char* column, auto step) {
    const std::clock_t start = std::clock();  // processor time of this process
    step();
    state.counters[column].value += static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
    state.counters[column].flags = benchmark::Counter::kAvgIterations;
  };
  unsigned seed = 0;
  for (auto _ : state) {
    mixed_model drawn(n, has_only_bodies, ++seed);
    application& app = drawn.app;
    const std::size_t before = bytes_in_use();
    time("1_build", [&] { app.system(); });
    state.counters["bytes"] = static_cast<double>(bytes_in_use() - before) / n;
    time("2_evaluate", [&] { app.evaluate(); });
    in_memory::geometry* partner = drawn.last_distance->first.on;
    in_memory::geometry* added = app.point(partner->at + vec{3, 4, 12});
    app.distance(added, partner, 10);
    time("3_add", [&] { app.re_evaluate(); });
    drawn.last_distance->value += 0.01;
    time("4_change", [&] { app.re_evaluate(); });
    app.erase(added);
    time("5_delete", [&] { app.re_evaluate(); });
  }
}

void sizes(benchmark::internal::Benchmark* each) {
  for (const int n : {100, 300, 1000, 3000, 10000}) each->Arg(n)->Iterations(10);
  each->Unit(benchmark::kMillisecond);
}

}  // namespace

BENCHMARK_CAPTURE(model, all_kinds, false)->Apply(sizes);
BENCHMARK_CAPTURE(model, bodies, true)->Apply(sizes);
