// The preprocessor alone, on what every assembly has hundreds of. Every row is a model; its column has the
// seconds for one geometry, which grow only by what no longer fits into the cache.

#include <benchmark/benchmark.h>

#include <chrono>

#include "graph/preproc/prepared_application.h"

namespace {

using geometry = in_memory::geometry;

// Each at its height above the ground.
void parallel_planes(application& app, int n) {
  geometry* ground = app.fixed(app.plane({}, {0, 0, 1}));
  for (int i = 1; i < n; ++i) app.distance(ground, app.plane({0, 0, 1.0 * i}, {0, 0, 1}), i);
}

// In a row, each on the axis of the last one.
void coaxial_holes(application& app, int n) {
  geometry* last = app.fixed(app.cylinder({}, {0, 0, 1}, 1));
  for (int i = 1; i < n; ++i) {
    geometry* next = app.cylinder({0, 0, 1.0 * i}, {0, 0, 1}, 1);
    app.concentric(last, next);
    last = next;
  }
}

// Holes in a grid, measured from two sides and as wide as the first one.
void equal_radii(application& app, int n) {
  geometry *side1 = app.fixed(app.plane({}, {1, 0, 0})), *side2 = app.fixed(app.plane({}, {0, 1, 0}));
  geometry* first = nullptr;
  for (int i = 0; i < n; ++i) {
    const double x = 3 * (i % 100 + 1), y = 3 * (i / 100 + 1);
    geometry* hole = app.cylinder({x, y, 0}, {0, 0, 1}, 1);
    app.distance(hole, side1, x);
    app.distance(hole, side2, y);
    if (first)
      app.equal_radius(first, hole);
    else
      first = hole;
  }
}

// Rectangles in one plane, all of them on one line, with more right angles than they need.
void sketches(application& app, int n) {
  geometry *paper = app.fixed(app.plane({}, {0, 0, 1})), *last = nullptr;
  for (int i = 0; i < n / 8; ++i) {
    const vec corners[]{{3.0 * i, 0, 0}, {3.0 * i + 2, 0, 0}, {3.0 * i + 2, 1, 0}, {3.0 * i, 1, 0}};
    geometry* sides[4];
    for (int k = 0; k < 4; ++k) {
      sides[k] = app.line(corners[k], k % 2 ? vec{0, 1, 0} : vec{1, 0, 0});
      app.coincident(sides[k], paper);
    }
    for (int k = 0; k < 4; ++k) {
      geometry* corner = app.point(corners[k]);
      app.coincident(corner, sides[k]);
      app.coincident(corner, sides[(k + 3) % 4]);
      app.perpendicular(sides[k], sides[(k + 1) % 4]);
    }
    if (last) app.coincident(last, sides[0]);
    last = sides[0];
  }
}

void preprocess(benchmark::State& state, void (*draw)(application&, int)) {
  const int n = static_cast<int>(state.range(0));
  for (auto _ : state) {
    prepared_application prepared;
    draw(prepared.app, n);
    HXL3_preproc& preproc = prepared.prepare();
    const auto start = std::chrono::steady_clock::now();
    preproc.preprocess();
    const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - start;
    state.SetIterationTime(taken.count());
    state.counters["for_each"] = benchmark::Counter(taken.count() / n);
  }
}

#define PREPROCESS(model)                     \
  BENCHMARK_CAPTURE(preprocess, model, model) \
      ->RangeMultiplier(10)                   \
      ->Range(1000, 100000)                   \
      ->UseManualTime()                       \
      ->Unit(benchmark::kMillisecond)

}  // namespace

PREPROCESS(parallel_planes);
PREPROCESS(coaxial_holes);
PREPROCESS(equal_radii);
PREPROCESS(sketches);
