// Comparison with Ceres, which solves the same equations from the same start. The models are points that can
// be placed one after the other, groups of bodies that have to be solved simultaneously, and mixed models
// with all kinds of geometry. Columns are seconds per point, group or geometry. `solved` counts the models in
// which all constraints are satisfied; mixed models also need the status well defined. `first_change` is a
// re-evaluation after a distance has changed, and `change` the mean of the following ones.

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

  // A distance with its present value.
  void add_distance(in_memory::geometry* a, in_memory::geometry* b) {
    distances.push_back(app.distance(a, b, length(a->at - b->at)));
  }
  void perturb(double by) {
    for (in_memory::geometry* point : points)
      if (!point->is_fixed && !point->set) point->at = point->at + by * place_near({});
    for (in_memory::geometry* body : bodies) {
      const motion away = motion::translation(by * place_near({})) *
                          motion::rotation(body->members.front()->at, place_near({}), by * number(-1, 1));
      for (in_memory::geometry* member : body->members) member->move(away);
    }
  }
};

// Each point has distances from the last three, in a helix of regular tetrahedra.
void chain(drawing& model, int n) {
  constexpr double edge = 2.0, angle = 2.3005239830218631, radius = 0.51961524227066319 * edge,
                   rise = 0.31622776601683794 * edge;
  for (int i = 0; i < n; ++i) {
    const vec corner{radius * std::cos(i * angle), radius * std::sin(i * angle), i * rise};
    model.points.push_back(model.app.point(corner + 0.2 * model.place_near({})));
    if (i < 3) model.app.fixed(model.points[i]);
    for (int back = 1; i >= 3 && back <= 3; ++back)
      model.add_distance(model.points[i], model.points[i - back]);
  }
}

// --- Groups that have to be solved simultaneously ---

// A point of a circle that grows with n, so that neighbours keep their distance.
vec point_in_ring(int i, int n) {
  const double angle = 2.0 * std::numbers::pi * i / n, radius = 2.0 * n / 3.0;
  return {2.0 * (i % 2) - 1, radius * std::cos(angle), radius * std::sin(angle)};
}

std::vector<in_memory::geometry*> fixed_corners(drawing& model, const vec& at) {
  std::vector<in_memory::geometry*> corners;
  for (const vec& corner : {vec{0, 0, 0}, vec{3, 0, 0}, vec{0, 3, 0}})
    corners.push_back(model.app.fixed(model.app.point(at + corner)));
  return corners;
}

// Each point has distances from the next two and from a fixed corner.
void ring_of_points(drawing& model, int n, const vec& centre) {
  const std::vector<in_memory::geometry*> corners = fixed_corners(model, centre);
  const std::size_t first = model.points.size();
  for (int i = 0; i < n; ++i)
    model.points.push_back(model.app.point(model.place_near(centre + point_in_ring(i, n))));
  in_memory::geometry* const* ring = &model.points[first];
  int missing = 3 * n;
  const auto add_distance = [&](int i, in_memory::geometry* other) {
    if (missing-- > 0) model.add_distance(ring[i], other);
  };
  for (int step = 1; step <= 2; ++step)
    for (int i = 0; i < n; ++i)
      if (2 * step < n || (2 * step == n && i < step)) add_distance(i, ring[(i + step) % n]);
  for (int corner = 0; corner < 3; ++corner)
    for (int i = 0; i < n; ++i) add_distance(i, corners[(i + corner) % 3]);
}

// Each body has two distances from the next one, two from the one after it, and two from fixed corners.
void ring_of_bodies(drawing& model, int n, const vec& centre) {
  const std::vector<in_memory::geometry*> corners = fixed_corners(model, centre);
  const std::size_t first = model.bodies.size();
  for (int i = 0; i < n; ++i) {
    model.bodies.push_back(model.app.set({}));
    for (int k = 0; k < 6; ++k)
      model.app.move_to_set(model.app.point(model.place_near(centre + point_in_ring(i, n))),
                            model.bodies.back());
  }
  in_memory::geometry* const* ring = &model.bodies[first];
  for (int i = 0; i < n; ++i)
    for (int k = 0; k < 6; ++k)
      model.add_distance(ring[i]->members[k],
                         k < 4 ? ring[(i + 1 + k / 2) % n]->members[(k + i) % 6] : corners[(k + i) % 3]);
}

// Bars with a pin at either end, in a strip of triangles on a table. The first one is fixed.
void strip_of_bars(drawing& model, int n, const vec&) {
  constexpr vec up{0, 0, 1};
  in_memory::geometry* table = model.app.fixed(model.app.plane({}, up));
  std::vector<in_memory::geometry*> pins;  // the first one of each joint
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

// Three coplanar circles that touch each other. One has two distances from fixed points, and the next one has
// one.
void triangles_of_circles(drawing& model, int n, const vec&) {
  constexpr vec up{0, 0, 1};
  constexpr double radius = 5.0;
  in_memory::geometry* sheet = model.app.fixed(model.app.plane({}, up));
  for (int i = 0; i + 3 <= n; i += 3) {
    const vec at{0, 10.0 * i, 0};
    in_memory::geometry* circles[3];
    for (int k = 0; k < 3; ++k) {
      const double angle = 2.0 * std::numbers::pi * k / 3, away = 2.0 / std::sqrt(3.0) * radius;
      circles[k] = model.app.circle(at + vec{away * std::cos(angle), away * std::sin(angle), 0}, up, radius);
      model.points.push_back(circles[k]);
      model.app.radius(circles[k], radius);
      model.distances.push_back(model.app.coincident(circles[k], sheet));
    }
    for (int k = 0; k < 3; ++k)
      model.distances.push_back(model.app.tangent(circles[k], circles[(k + 1) % 3]));
    in_memory::geometry *near = model.app.fixed(model.app.point(at + vec{20, 10, 0})),
                        *far = model.app.fixed(model.app.point(at + vec{-15, 12, 0}));
    model.add_distance(circles[0], near);
    model.add_distance(circles[0], far);
    model.add_distance(circles[1], near);
  }
}

using ring = void (*)(drawing&, int, const vec&);

// --- Measurements ---

struct outcome {
  double seconds = 0.0;
  bool is_solved = false;
};

// The overhead of std::clock, which is as long as the placement of a few points.
double clock_overhead() {
  constexpr int count = 1000;
  const std::clock_t start = std::clock();
  for (int i = 2; i < count; ++i) std::clock();
  return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC / count;
}

outcome time(auto solve) {
  static const double overhead = clock_overhead();
  const std::clock_t start = std::clock();  // processor time of this process
  outcome result;
  result.is_solved = solve();
  result.seconds = static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC - overhead;
  return result;
}

struct outcomes {
  outcome ours, of_ceres;
};

outcomes solve_both(application& app, const std::vector<in_memory::dimension*>& dimensions) {
  ceres_model equations;
  for (const in_memory::dimension* each : dimensions) equations.add(*each);
  app.system();
  outcomes both;
  both.ours = time([&] { return app.evaluate(), true; });
  both.ours.is_solved = static_cast<bool>(app.satisfied());
  both.of_ceres = time([&] { return equations.solve(); });
  return both;
}
outcomes solve_both(drawing& model, double perturbation) {
  model.perturb(perturbation);
  return solve_both(model.app, model.distances);
}

void one_model(benchmark::State& state, void (*draw)(drawing&, int), double perturbation) {
  const int n = static_cast<int>(state.range(0));
  for (auto _ : state) {
    drawing model(n);
    draw(model, n);
    const outcomes both = solve_both(model, perturbation);
    state.counters["1_hxl3"] = both.ours.seconds / n;
    state.counters["2_solved"] = both.ours.is_solved;
    state.counters["3_ceres"] = both.of_ceres.seconds / n;
    state.counters["4_solved"] = both.of_ceres.is_solved;
  }
}

// Many groups of one size, each in its own model. `by_both` counts the groups that both have solved.
void one_group(benchmark::State& state, ring draw, double perturbation) {
  const int n = static_cast<int>(state.range(0));
  double seconds = 0.0, seconds_of_ceres = 0.0;
  int solved = 0, solved_by_ceres = 0, solved_by_both = 0;
  unsigned seed = 0;
  const auto solve_next = [&] {
    drawing model(4.0 * n, seed++);
    draw(model, n, {});
    return solve_both(model, perturbation);
  };
  solve_next();  // warms up both solvers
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

// The total number of geometries is the same for all sizes of models.
void mixed(benchmark::State& state, bool has_only_bodies) {
  const int n = static_cast<int>(state.range(0)), n_models = std::max(1, 10000 / n);
  constexpr int changes = 10;
  double seconds = 0.0, seconds_of_ceres = 0.0, seconds_of_first_change = 0.0, seconds_of_changes = 0.0;
  int solved = 0, solved_by_ceres = 0;
  mixed_model first(100, has_only_bodies, 0);
  solve_both(first.app, first.dimensions);  // warms up both solvers
  for (auto _ : state)
    for (int i = 1; i <= n_models; ++i) {
      mixed_model model(n, has_only_bodies, i);
      const outcomes both = solve_both(model.app, model.dimensions);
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
