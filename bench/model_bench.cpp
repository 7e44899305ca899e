// Whole models through the interface. Every row is a model; its columns are the seconds for one geometry of
// it, so what grows with the model alone leaves a column flat from row to row. Only building the largest
// models takes longer, since they don't fit into the memory that the smaller ones have used before.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <cmath>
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

// Joints along a screw, each held by bars to the three before it. Every bar is a spindle, two pyramids on one
// triangle, so no point can be placed by its distances alone before the truss is cut at its joints.
points truss(application& app, int n) {
  points made;
  std::vector<vec> places;  // as the distances ask for
  const auto add = [&](const vec& at) {
    places.push_back(at);
    made.push_back(app.point(0.99 * at));
    return static_cast<int>(made.size()) - 1;
  };
  const auto bar = [&](int a, int b) { app.distance(made[a], made[b], length(places[b] - places[a])); };
  const auto spindle = [&](int a, int b) {
    const vec along = places[b] - places[a], side = unit(cross(along, {1, 2, 3})),
              up = cross(unit(along), side);
    int ring[3];
    for (int i : {0, 1, 2})
      ring[i] = add(places[a] + 0.5 * along + std::cos(2.0 * i) * side + std::sin(2.0 * i) * up);
    for (int i : {0, 1, 2})
      for (int end : {a, b, ring[(i + 1) % 3]}) bar(ring[i], end);
  };
  std::vector<int> joints;
  while (static_cast<int>(made.size()) < n) {
    const double turn = 2.0 * static_cast<double>(joints.size());
    joints.push_back(add({turn, 3 * std::cos(turn), 3 * std::sin(turn)}));
    for (std::size_t before = joints.size() - 1, i = 0; i < std::min<std::size_t>(before, 3); ++i)
      spindle(joints[before - 1 - i], joints.back());
  }
  return made;
}

// Bricks in rows, a little apart. Each lies on the one below it and against the one beside it, and is flush
// with both. Answers their tops.
points wall(application& app, int n) {
  struct brick {
    in_memory::geometry *bottom, *top, *left, *right, *front;
  };
  int width = 1;
  while (width * width < n) ++width;
  std::vector<brick> bricks;
  points tops;
  for (int i = 0; i < n; ++i) {
    const vec at{2.1 * (i % width), 0.1 * (i % 3), 1.1 * (i / width)};
    const brick b{app.plane(at, {0, 0, -1}), app.plane(at + vec{0, 0, 1}, {0, 0, 1}),
                  app.plane(at, {-1, 0, 0}), app.plane(at + vec{2, 0, 0}, {1, 0, 0}),
                  app.plane(at, {0, -1, 0})};
    app.set({b.bottom, b.top, b.left, b.right, b.front});
    const brick* beside = i % width != 0 ? &bricks[i - 1] : nullptr;
    const brick* below = i >= width ? &bricks[i - width] : nullptr;
    if (beside) app.coincident(b.left, beside->right);
    if (below) app.coincident(b.bottom, below->top);
    if (beside && !below) app.coincident(b.bottom, beside->bottom);
    if (below && !beside) app.coincident(b.left, below->left);
    for (const brick* other : {beside, below})
      if (other) app.coincident(b.front, other->front);
    bricks.push_back(b);
    tops.push_back(b.top);
  }
  return tops;
}

// A plate with a bolt in every hole. Answers the heads.
points bolts(application& app, int n) {
  points plate{app.plane({0, 0, 0.9}, {0, 0, 1})}, heads;
  int width = 1;
  while (width * width < n) ++width;
  for (int i = 0; i < n; ++i) {
    const vec at{2.0 * (i % width), 2.0 * (i / width), 0};
    plate.push_back(app.line(at, {0, 0, 1}));
    heads.push_back(app.plane(at + vec{0, 0, 1}, {0, 0, -1}));
    in_memory::geometry* pin = app.line(at + vec{0.1, 0, 0}, {0, 0, 1});
    app.set({pin, heads.back()});
    app.coincident(pin, plate.back());
    app.coincident(heads.back(), plate.front());
  }
  in_memory::geometry* body = app.set({});
  for (in_memory::geometry* member : plate) app.move_to_set(member, body);
  return heads;
}

// Holes in a row, each as wide as the one before it.
points holes(application& app, int n) {
  points made;
  for (int i = 0; i < n; ++i) {
    made.push_back(app.cylinder({3.1 * i, 0, 0.9}, {0, 1, 0}, 1 + 0.01 * (i % 3)));
    if (i == 0) continue;
    app.distance(made[i - 1], made[i], 3);
    app.equal_radius(made[i - 1], made[i]);
  }
  return made;
}

// Lines that are one, each tied to the one before it.
points edges(application& app, int n) {
  points made;
  for (int i = 0; i < n; ++i) {
    made.push_back(app.line({0, 0, 0.01 * (i % 3)}, {1, 0, 0}));
    if (i > 0) app.coincident(made[i - 1], made[i]);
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
BENCHMARK_CAPTURE(model, truss, truss)
    ->RangeMultiplier(10)
    ->Range(100, 100000)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(model, wall, wall)->RangeMultiplier(10)->Range(100, 100000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(model, bolts, bolts)->RangeMultiplier(10)->Range(100, 10000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(model, holes, holes)->RangeMultiplier(10)->Range(100, 10000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(model, edges, edges)->RangeMultiplier(10)->Range(100, 10000)->Unit(benchmark::kMillisecond);
