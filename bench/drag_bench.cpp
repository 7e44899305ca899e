// Drags the end of a chain, also in a model with 10,000 unconnected geometries, and a corner of a framework
// that follows as a whole. Columns are the seconds of a drag step and of a full evaluation.

#include <benchmark/benchmark.h>

#include <cmath>
#include <ctime>

#include "application/application.h"

namespace {

using in_memory::geometry;

double seconds_for(auto work) {
  const std::clock_t start = std::clock();  // processor time of this process
  work();
  return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}

// A zigzag of links.
geometry* add_chain(application& app, int n) {
  geometry* end = app.fixed(app.point({0, 0, 0}));
  vec at;
  for (int i = 0; i < n; ++i) {
    const vec next = at + vec{1, i % 2 ? 0.4 : -0.4, 0.1};
    geometry *first = app.point(at), *last = app.point(next);
    app.set({first, last, app.point(at + vec{0.5, 0, 0.3})});
    app.coincident(end, first);
    end = last;
    at = next;
  }
  return end;
}

// A floating strip of triangles, drawn with a small error.
geometry* add_framework(application& app, int n) {
  geometry* last[2] = {};
  for (int i = 0; i < n; ++i) {
    geometry* next = app.point({0.51 * i, i % 2 ? 0.87 : 0.0, 0});
    for (geometry* each : last)
      if (each) app.distance(each, next, 1);
    last[i % 2] = next;
  }
  return last[0];
}

void add_unconnected(application& app, int n) {
  for (int i = 0; i < n; i += 2) {
    const vec at = {0.1 * i, 20, 0};
    app.distance(app.point(at), app.point(at + vec{0, 1, 0}), 1);
  }
}

void drag(benchmark::State& state, geometry* (*draw)(application&, int)) {
  constexpr int steps = 100;
  for (auto _ : state) {
    application app(1e-8, 1000);
    geometry* end = draw(app, static_cast<int>(state.range(0)));
    add_unconnected(app, static_cast<int>(state.range(1)));
    state.counters["2_evaluation"] = seconds_for([&] { app.evaluate(); });
    const vec start = end->at;
    const auto drag_step = [&](int i) {
      app.drag_to_ray(end, start + vec{-0.05 * i, 0.5 * std::sin(0.1 * i), 0}, {0, 0, 1});
    };
    for (int i = 0; i < 2; ++i) drag_step(i);
    state.counters["1_step"] = seconds_for([&] {
                                 for (int i = 2; i < 2 + steps; ++i) drag_step(i);
                               }) /
                               steps;
  }
}
BENCHMARK_CAPTURE(drag, chain, add_chain)
    ->ArgNames({"links", "others"})
    ->Args({12, 0})
    ->Args({12, 10000})
    ->Args({50, 0})
    ->Args({200, 0})
    ->Args({800, 0})
    ->Iterations(3);
BENCHMARK_CAPTURE(drag, framework, add_framework)
    ->ArgNames({"points", "others"})
    ->Args({30, 0})
    ->Args({300, 0})
    ->Args({1000, 0})
    ->Iterations(1);

}  // namespace
