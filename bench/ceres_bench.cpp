// Whole models beside Ceres, which solves the same equations from the same start: points that are placed one
// after the other, and points that hold each other in groups, so that each group must be solved as one. The
// columns are the seconds for one point; `solved` is 1 when all constraints hold in the end.

#include <benchmark/benchmark.h>

#include <chrono>
#include <random>

#include "ceres_model.h"

namespace {

struct drawing {
  application app;
  std::vector<in_memory::geometry*> points;
  std::vector<in_memory::dimension*> distances;
  std::mt19937 random;

  explicit drawing(double size) : app(1e-8, size) {}

  double number(double low, double high) { return std::uniform_real_distribution(low, high)(random); }
  vec place_near(const vec& at) { return at + vec{number(-1, 1), number(-1, 1), number(-1, 1)}; }

  // Asked as they now are.
  void measure(in_memory::geometry* a, in_memory::geometry* b) {
    distances.push_back(app.distance(a, b, length(a->at - b->at)));
  }
  void disturb(double by) {
    for (in_memory::geometry* point : points)
      if (!point->is_fixed) point->at = point->at + by * vec{number(-1, 1), number(-1, 1), number(-1, 1)};
  }
};

// Every point hangs on the last three, in a helix of tetrahedra.
void chain(drawing& model, int n) {
  constexpr double edge = 2.0, turn = 2.3005239830218631, radius = 0.51961524227066319 * edge,
                   rise = 0.31622776601683794 * edge;
  for (int i = 0; i < n; ++i) {
    const vec corner{radius * std::cos(i * turn), radius * std::sin(i * turn), i * rise};
    model.points.push_back(model.app.point(corner + 0.2 * model.place_near({})));
    if (i < 3) model.app.fixed(model.points[i]);
    for (int back = 1; i >= 3 && back <= 3; ++back) model.measure(model.points[i], model.points[i - back]);
  }
}

// Six points around a fixed triangle, each at a distance from four others and from a corner: nobody can be
// placed first.
void groups(drawing& model, int n) {
  constexpr int size = 6;
  for (int first = 0; first + size + 3 <= n; first += size + 3) {
    const auto add = [&](const vec& at) {
      model.points.push_back(model.app.point(model.place_near(at + vec{2.0 * first, 0, 0})));
      return model.points.back();
    };
    for (const vec& corner : {vec{0, 0, 0}, vec{3, 0, 0}, vec{0, 3, 0}}) model.app.fixed(add(corner));
    for (int i = 0; i < size; ++i)
      add({2.0 * (i % 2) - 1, 4 * std::cos(i * 1.0472), 4 * std::sin(i * 1.0472)});
    in_memory::geometry* const* corners = &model.points[first];
    for (int i = 0; i < size; ++i) {
      for (int next = 1; next <= 2; ++next) model.measure(corners[3 + i], corners[3 + (i + next) % size]);
      model.measure(corners[3 + i], corners[i % 3]);
    }
  }
}

void beside_ceres(benchmark::State& state, void (*draw)(drawing&, int), double disturbance) {
  const int n = static_cast<int>(state.range(0));
  const auto time = [&](const char* column, auto step) {
    const auto start = std::chrono::steady_clock::now();
    step();
    const std::chrono::duration<double> taken = std::chrono::steady_clock::now() - start;
    state.counters[column].value += taken.count() / n;
    state.counters[column].flags = benchmark::Counter::kAvgIterations;
  };
  for (auto _ : state) {
    drawing model(n);
    draw(model, n);
    model.disturb(disturbance);
    ceres_model equations;
    for (const in_memory::dimension* each : model.distances) equations.add(*each);
    model.app.system();

    time("1_hxl3", [&] { model.app.evaluate(); });
    state.counters["2_solved"] = static_cast<bool>(model.app.satisfied());
    bool is_solved = false;
    time("3_ceres", [&] { is_solved = equations.solve(); });
    state.counters["4_solved"] = is_solved;
  }
}

}  // namespace

BENCHMARK_CAPTURE(beside_ceres, chain, chain, 0.05)
    ->RangeMultiplier(10)
    ->Range(100, 100000)
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(beside_ceres, groups, groups, 0.05)
    ->RangeMultiplier(10)
    ->Range(10, 10000)
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);
