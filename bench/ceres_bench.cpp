// Whole models beside Ceres, which solves the same equations from the same start: points that are placed one
// after the other, points that hold each other in groups, so that each group must be solved as one, and
// models with all kinds of geometry. The columns are the seconds for one point, group or geometry; `solved`
// counts the models in which all constraints hold in the end. Of mixed models, also everything must be told
// well defined; `first_change` is a re-evaluation after one changed distance, and `change` each further one.

#include <benchmark/benchmark.h>

#include <ctime>
#include <numbers>
#include <random>

#include "ceres_model.h"
#include "mixed_model.h"

namespace {

struct drawing {
  application app;
  std::vector<in_memory::geometry*> points;
  std::vector<in_memory::geometry*> bodies;
  std::vector<in_memory::dimension*> distances;
  std::mt19937 random;

  explicit drawing(double size, unsigned seed = 1) : app(1e-8, size), random(seed) {}

  double number(double low, double high) { return std::uniform_real_distribution(low, high)(random); }
  vec place_near(const vec& at) { return at + vec{number(-1, 1), number(-1, 1), number(-1, 1)}; }

  // Asked as they now are.
  void measure(in_memory::geometry* a, in_memory::geometry* b) {
    distances.push_back(app.distance(a, b, length(a->at - b->at)));
  }
  void disturb(double by) {
    for (in_memory::geometry* point : points)
      if (!point->is_fixed && !point->set) point->at = point->at + by * place_near({});
    for (in_memory::geometry* body : bodies) {
      const motion away = motion::translation(by * place_near({})) *
                          motion::rotation(body->members.front()->at, place_near({}), by * number(-1, 1));
      for (in_memory::geometry* member : body->members) member->move(away);
    }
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

// --- Groups in which nobody can be placed first ---

// Around a circle, as far apart as if there were no others.
vec place_in_ring(int i, int n) {
  const double turn = 2.0 * std::numbers::pi * i / n, radius = 2.0 * n / 3.0;
  return {2.0 * (i % 2) - 1, radius * std::cos(turn), radius * std::sin(turn)};
}

std::vector<in_memory::geometry*> fixed_corners(drawing& model, const vec& at) {
  std::vector<in_memory::geometry*> corners;
  for (const vec& corner : {vec{0, 0, 0}, vec{3, 0, 0}, vec{0, 3, 0}})
    corners.push_back(model.app.fixed(model.app.point(at + corner)));
  return corners;
}

// Each point has a distance from the two next ones and from a corner.
void ring_of_points(drawing& model, int n, const vec& centre) {
  const std::vector<in_memory::geometry*> corners = fixed_corners(model, centre);
  const std::size_t first = model.points.size();
  for (int i = 0; i < n; ++i)
    model.points.push_back(model.app.point(model.place_near(centre + place_in_ring(i, n))));
  in_memory::geometry* const* ring = &model.points[first];
  int missing = 3 * n;
  const auto measure = [&](int i, in_memory::geometry* other) {
    if (missing-- > 0) model.measure(ring[i], other);
  };
  for (int step = 1; step <= 2; ++step)
    for (int i = 0; i < n; ++i)
      if (2 * step < n || (2 * step == n && i < step)) measure(i, ring[(i + step) % n]);
  for (int corner = 0; corner < 3; ++corner)
    for (int i = 0; i < n; ++i) measure(i, corners[(i + corner) % 3]);
}

// Each body has two distances from the next one, two from that after it, and two from corners.
void ring_of_bodies(drawing& model, int n, const vec& centre) {
  const std::vector<in_memory::geometry*> corners = fixed_corners(model, centre);
  const std::size_t first = model.bodies.size();
  for (int i = 0; i < n; ++i) {
    model.bodies.push_back(model.app.set({}));
    for (int k = 0; k < 6; ++k)
      model.app.move_to_set(model.app.point(model.place_near(centre + place_in_ring(i, n))),
                            model.bodies.back());
  }
  in_memory::geometry* const* ring = &model.bodies[first];
  for (int i = 0; i < n; ++i)
    for (int k = 0; k < 6; ++k)
      model.measure(ring[i]->members[k],
                    k < 4 ? ring[(i + 1 + k / 2) % n]->members[(k + i) % 6] : corners[(k + i) % 3]);
}

// Bars with a pin at either end, in a strip of triangles on a table. The first one is fixed.
void strip_of_bars(drawing& model, int n, const vec&) {
  constexpr vec up{0, 0, 1};
  in_memory::geometry* table = model.app.fixed(model.app.plane({}, up));
  std::vector<in_memory::geometry*> pins;  // the first one in each place
  const auto add_bar = [&](int i, int k) {
    in_memory::geometry* bar = model.app.set({});
    for (const int end : {i, k}) {
      in_memory::geometry* pin = model.app.line({5.0 * end, end % 2 * 8.0, 0}, up);
      model.app.move_to_set(pin, bar);
      if (end < std::ssize(pins))
        model.distances.push_back(model.app.coincident(pin, pins[end]));
      else
        pins.push_back(pin);
    }
    if (k == 1) return void(model.app.fixed(bar));
    in_memory::geometry* face = model.app.plane({}, up);
    model.app.move_to_set(face, bar);
    model.distances.push_back(model.app.coincident(face, table));
    model.bodies.push_back(bar);
  };
  add_bar(0, 1);
  for (int last = 2; std::ssize(model.bodies) < n; ++last)
    for (const int back : {2, 1}) add_bar(last - back, last);
}

// On a sheet, each circle touching the two others. One is held by two distances, and the next by one.
void triangles_of_circles(drawing& model, int n, const vec&) {
  constexpr vec up{0, 0, 1};
  constexpr double radius = 5.0;
  in_memory::geometry* sheet = model.app.fixed(model.app.plane({}, up));
  for (int i = 0; i + 3 <= n; i += 3) {
    const vec at{0, 10.0 * i, 0};
    in_memory::geometry* circles[3];
    for (int k = 0; k < 3; ++k) {
      const double turn = 2.0 * std::numbers::pi * k / 3, away = 2.0 / std::sqrt(3.0) * radius;
      circles[k] = model.app.circle(at + vec{away * std::cos(turn), away * std::sin(turn), 0}, up, radius);
      model.points.push_back(circles[k]);
      model.app.radius(circles[k], radius);
      model.distances.push_back(model.app.coincident(circles[k], sheet));
    }
    for (int k = 0; k < 3; ++k)
      model.distances.push_back(model.app.tangent(circles[k], circles[(k + 1) % 3]));
    in_memory::geometry *near = model.app.fixed(model.app.point(at + vec{20, 10, 0})),
                        *far = model.app.fixed(model.app.point(at + vec{-15, 12, 0}));
    model.measure(circles[0], near);
    model.measure(circles[0], far);
    model.measure(circles[1], near);
  }
}

using ring = void (*)(drawing&, int, const vec&);

// --- Side by side ---

struct outcome {
  double seconds = 0.0;
  bool is_solved = false;
};

// To ask for the time takes as long as a few points.
double seconds_to_ask() {
  constexpr int count = 1000;
  const std::clock_t start = std::clock();
  for (int i = 2; i < count; ++i) std::clock();
  return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC / count;
}

outcome time(auto solve) {
  static const double to_ask = seconds_to_ask();
  const std::clock_t start = std::clock();  // of this process alone, whatever else the machine does
  outcome result;
  result.is_solved = solve();
  result.seconds = static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC - to_ask;
  return result;
}

struct outcomes {
  outcome ours, of_ceres;
};

outcomes solve_beside_ceres(application& app, const std::vector<in_memory::dimension*>& asked) {
  ceres_model equations;
  for (const in_memory::dimension* each : asked) equations.add(*each);
  app.system();
  outcomes both;
  both.ours = time([&] { return app.evaluate(), true; });
  both.ours.is_solved = static_cast<bool>(app.satisfied());
  both.of_ceres = time([&] { return equations.solve(); });
  return both;
}
outcomes solve_beside_ceres(drawing& model, double disturbance) {
  model.disturb(disturbance);
  return solve_beside_ceres(model.app, model.distances);
}

void one_model(benchmark::State& state, void (*draw)(drawing&, int), double disturbance) {
  const int n = static_cast<int>(state.range(0));
  for (auto _ : state) {
    drawing model(n);
    draw(model, n);
    const outcomes both = solve_beside_ceres(model, disturbance);
    state.counters["1_hxl3"] = both.ours.seconds / n;
    state.counters["2_solved"] = both.ours.is_solved;
    state.counters["3_ceres"] = both.of_ceres.seconds / n;
    state.counters["4_solved"] = both.of_ceres.is_solved;
  }
}

// Many groups of one size, each in a model of its own. `both` counts those that both have solved.
void one_group(benchmark::State& state, ring draw, double disturbance) {
  const int n = static_cast<int>(state.range(0));
  double seconds = 0.0, seconds_of_ceres = 0.0;
  int solved = 0, solved_by_ceres = 0, solved_by_both = 0;
  unsigned seed = 0;
  const auto solve_next = [&] {
    drawing model(4.0 * n, seed++);
    draw(model, n, {});
    return solve_beside_ceres(model, disturbance);
  };
  solve_next();  // which loads what either needs of the program
  for (auto _ : state) {
    const outcomes both = solve_next();
    seconds += both.ours.seconds;
    seconds_of_ceres += both.of_ceres.seconds;
    solved += both.ours.is_solved;
    solved_by_ceres += both.of_ceres.is_solved;
    solved_by_both += both.ours.is_solved && both.of_ceres.is_solved;
  }
  const double count = static_cast<double>(state.iterations());
  state.counters["1_hxl3"] = seconds / count;
  state.counters["2_solved"] = solved;
  state.counters["3_ceres"] = seconds_of_ceres / count;
  state.counters["4_solved"] = solved_by_ceres;
  state.counters["5_by_both"] = solved_by_both;
}

// As many geometries in all, whatever the size of a model.
void mixed(benchmark::State& state, bool has_only_bodies) {
  const int n = static_cast<int>(state.range(0)), n_models = std::max(1, 10000 / n);
  constexpr int changes = 10;
  double seconds = 0.0, seconds_of_ceres = 0.0, seconds_of_first_change = 0.0, seconds_of_changes = 0.0;
  int solved = 0, solved_by_ceres = 0;
  mixed_model first(100, has_only_bodies, 0);
  solve_beside_ceres(first.app, first.asked);  // which loads what either needs of the program
  for (auto _ : state)
    for (int i = 1; i <= n_models; ++i) {
      mixed_model model(n, has_only_bodies, i);
      const outcomes both = solve_beside_ceres(model.app, model.asked);
      seconds += both.ours.seconds;
      solved += model.is_solved();
      seconds_of_ceres += both.of_ceres.seconds;
      solved_by_ceres += both.of_ceres.is_solved;
      if (!model.last_distance) continue;
      for (int change = 0; change <= changes; ++change) {
        model.last_distance->value += 0.01;
        const double taken = time([&] { return model.app.re_evaluate(), true; }).seconds;
        (change == 0 ? seconds_of_first_change : seconds_of_changes) += taken;
      }
    }
  const double count = static_cast<double>(n_models) * n;
  state.counters["0_models"] = n_models;
  state.counters["1_hxl3"] = seconds / count;
  state.counters["2_solved"] = solved;
  state.counters["3_ceres"] = seconds_of_ceres / count;
  state.counters["4_solved"] = solved_by_ceres;
  state.counters["5_first_change"] = seconds_of_first_change / count;
  state.counters["6_change"] = seconds_of_changes / count / changes;
}

void many_groups(drawing& model, int n) {
  constexpr int size = 6;
  for (int i = 0; i + size <= n; i += size) ring_of_points(model, size, {4.0 * i, 0, 0});
}

void sizes(benchmark::internal::Benchmark* each) {
  for (const int n : {3, 6, 12, 30, 60}) each->Arg(n);
  each->Iterations(100);
}
void mixed_sizes(benchmark::internal::Benchmark* each) {
  for (const int n : {10, 100, 1000, 10000, 100000}) each->Arg(n)->Iterations(1);
}

}  // namespace

BENCHMARK_CAPTURE(one_model, chain, chain, 0.05)
    ->RangeMultiplier(10)
    ->Range(100, 100000)
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(one_model, groups, many_groups, 0.05)
    ->RangeMultiplier(10)
    ->Range(10, 10000)
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(one_group, points, ring_of_points, 0.5)->Apply(sizes)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(one_group, bodies, ring_of_bodies, 0.2)->Apply(sizes)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(one_group, bars, strip_of_bars, 0.05)->Apply(sizes)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(one_group, circles, triangles_of_circles, 0.2)->Apply(sizes)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(mixed, all_kinds, false)->Apply(mixed_sizes)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(mixed, bodies, true)->Apply(mixed_sizes)->Unit(benchmark::kMillisecond);
