// Whole models through the interface. Every row is a model; its columns are the seconds for one geometry of
// it, so what grows with the model alone leaves a column flat from row to row. Only building the largest
// models takes longer, since they don't fit into the memory that the smaller ones have used before.

#include <benchmark/benchmark.h>

#include <chrono>
#include <vector>

#include "application/application.h"

namespace {

using points = std::vector<in_memory::geometry*>;

// Points in rows, a little nearer to each other than their distances ask for.
points rows_of_points(application& app, int n, int row_length) {
  points made;
  for (int i = 0; i < n; ++i) made.push_back(app.point({0.9 * (i % row_length), 0.9 * (i / row_length), 0}));
  return made;
}

points chain(application& app, int n) {
  const points made = rows_of_points(app, n, n);
  for (int i = 1; i < n; ++i) app.distance(made[i - 1], made[i], 1);
  return made;
}

// As wide as high, with two distances for every point.
points grid(application& app, int n) {
  int width = 1;
  while (width * width < n) ++width;
  const points made = rows_of_points(app, n, width);
  for (int i = 1; i < n; ++i) {
    if (i % width != 0) app.distance(made[i - 1], made[i], 1);
    if (i >= width) app.distance(made[i - width], made[i], 1);
  }
  return made;
}

points triangles(application& app, int n) {
  const points made = rows_of_points(app, n, 3);
  for (int i = 2; i < n; i += 3) {
    app.distance(made[i - 2], made[i - 1], 1);
    app.distance(made[i - 1], made[i], 1);
    app.distance(made[i - 2], made[i], 1.5);
  }
  return made;
}

void model(benchmark::State& state, points (*draw)(application&, int)) {
  const int n = static_cast<int>(state.range(0));
  const auto time = [&](const char* column, auto step) {
    const auto start = std::chrono::steady_clock::now();
    step();
    const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - start;
    state.counters[column].value += taken.count() / n;
    state.counters[column].flags = benchmark::Counter::kAvgIterations;
  };
  for (auto _ : state) {
    application app(1e-8, n);
    const points drawn = draw(app, n);
    auto* height = app.distance(app.fixed(app.plane({}, {0, 0, 1})), drawn[n / 2], 1);
    time("1_build", [&] { app.system(); });
    time("2_evaluate", [&] { app.evaluate(); });
    height->value = 2;
    time("3_change", [&] { app.re_evaluate(); });
    time("4_erase", [&] {
      for (in_memory::geometry* point : drawn) app.erase(point);
    });
  }
}

}  // namespace

BENCHMARK_CAPTURE(model, chain, chain)
    ->RangeMultiplier(10)
    ->Range(100, 100000)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(model, grid, grid)->RangeMultiplier(10)->Range(100, 100000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(model, triangles, triangles)
    ->RangeMultiplier(10)
    ->Range(100, 100000)
    ->Unit(benchmark::kMillisecond);
