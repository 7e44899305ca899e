// The overhead of the engine over the constraint manager.

#include <benchmark/benchmark.h>

#include <chrono>
#include <memory>
#include <vector>

#include "application/application.h"
#include "engine/host.h"
#include "host/host.h"

namespace {

// Elapsed time rather than processor time, from a clock that is never set back.
double seconds(const auto& work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// --- A thousand small packages ---

// They are modelled, solved and deleted, with the engine and with the manager alone. The column is the ratio
// of both times.

constexpr int n_packages = 1000;

// Two planes, two points and a line, with a height, a distance and a perpendicular line.
struct coordinates {
  // Both contenders start from these numbers. Package x lies x units along the first axis. Its
  // lamp is drawn at height 2 and must rise to 5, and its hook is 2 away from the lamp and must
  // get to 3, so each package has real work to solve.
  double floor[3], wall[3], lamp[3], hook[3], pole[3];
  explicit coordinates(double x)
      : floor{x, 0, 0}, wall{x, 1, 0}, lamp{x + 1, 1, 2}, hook{x + 3, 1, 2}, pole{x, 5, 1} {}
};
// The pole leans by 0.1 in 1, about 5.7 degrees, which its perpendicularity to the floor has to
// correct.
double up[] = {0, 0, 1}, sideways[] = {1, 0.1, 0}, nearly_up[] = {0, 0.1, 1};

// Everything in here is timed, including the destructors at the end. Locals die in reverse order:
// the assembly goes before the elements that `made` owns, and the root goes last.
void solve_with_engine() {
  eng_a root(1e-6, 1000, 1);
  setREFENGINE(&root);
  EngineTransform([](double(*)[4], void*) {});
  int object;
  std::vector<std::unique_ptr<eng_e>> made;
  // Takes ownership of the element, enters it into the set and hands it back, so that constraints
  // can refer to it.
  const auto put = [&](eng_s* into, eng_n* element) {
    made.emplace_back(element);
    into->defgeom(1, element, 0);
    element->getinv(into);
    return element;
  };
  eng_s assembly(&object, M3D, nullptr, 0);
  for (int i = 0; i < n_packages; ++i) {
    coordinates at(i);
    eng_s* const package = new eng_s(&object, M3D, nullptr, 0);
    // The package joins the assembly while it is still empty; its geometry and constraints follow.
    put(&assembly, package);
    eng_n* const floor = put(package, new eng_pl(&object, at.floor, up));
    put(package, new eng_pl(&object, at.wall, sideways));
    eng_n* const lamp = put(package, new eng_pt(&object, at.lamp));
    eng_n* const hook = put(package, new eng_pt(&object, at.hook));
    eng_n* const pole = put(package, new eng_ln(&object, at.pole, nearly_up));
    floor->specify_fix();
    eng_d* const height = new eng_d(&object, ZYR_CODE_DISTANCE, lamp, floor);
    eng_d* const cord = new eng_d(&object, ZYR_CODE_DISTANCE, lamp, hook);
    height->value(5);
    cord->value(3);
    eng_c* constraints[] = {height, cord, new eng_d(&object, ZYR_CODE_PERPENDICULARITY, pole, floor)};
    package->defcst(1, 3, constraints);
    // Constraints share the list of owners with the geometries and live until the function
    // returns, thus beyond the solve.
    for (eng_c* each : constraints) made.emplace_back(each);
  }
  int stop;
  // One call solves all packages. The result belongs to the caller and is deleted at once, as
  // nobody reads it.
  delete assembly.solve(stop);
}

vec vec_of(const double* v) { return {v[0], v[1], v[2]}; }

// The same packages, but each in a system of its own with its own evaluation. All are modelled
// before the first is evaluated, and freeing them is timed as well.
void solve_with_manager() {
  std::vector<std::unique_ptr<application>> systems;
  for (int i = 0; i < n_packages; ++i) {
    const coordinates at(i);
    application& app = *systems.emplace_back(std::make_unique<application>(1e-6));
    auto* const floor = app.fixed(app.plane(vec_of(at.floor), vec_of(up)));
    app.plane(vec_of(at.wall), vec_of(sideways));
    auto* const lamp = app.point(vec_of(at.lamp));
    app.distance(lamp, floor, 5);
    app.distance(lamp, app.point(vec_of(at.hook)), 3);
    app.perpendicular(app.line(vec_of(at.pole), vec_of(nearly_up)), floor);
  }
  for (const auto& each : systems) each->evaluate();
}

void packages(benchmark::State& state) {
  // Sums over all iterations, so the column is a ratio of totals and not a mean of ratios.
  double with_engine = 0, alone = 0;
  for (auto _ : state) {
    with_engine += seconds(solve_with_engine);
    alone += seconds(solve_with_manager);
  }
  state.counters["times the manager's own"] = with_engine / alone;
}
BENCHMARK(packages)->Unit(benchmark::kMillisecond);

// --- A conflicting constraint that is released ---

// A tower of boxes with one contradictory height. The column is the time relative to a solve without it.
double solve_tower(int storeys, bool has_wrong_height) {
  host cad;
  setMODE_SOLVE(2);
  std::vector<object*> floors;
  const object* below = nullptr;
  for (int i = 0; i < storeys; ++i) {
    object* const box = cad.body();
    // The boxes are drawn 0, 0.1 and 0.2 off in turn, both in height and sideways. Box 4, for
    // example, starts at 12.1 instead of 12.
    const double error = 0.1 * (i % 3);
    floors.push_back(cad.plane(box, {0, 0, 3.0 * i + error}, {0, 0, 1}));
    object* const wall = cad.plane(box, {error, 0, 0}, {1, 0, 0});
    if (below == nullptr) {
      cad.fix(box);
    } else {
      // The floor of this box has just been appended, so the last but one belongs to the box
      // below.
      cad.distance(floors[floors.size() - 2], floors.back(), 3);
      cad.coincide(below->parts[1], wall);
    }
    below = box;
  }
  // Two storeys are 2 * 3 = 6 high by the other distances, so 7 contradicts them. The index needs
  // at least 4 storeys: with 4, it connects floors 1 and 3, the last one.
  if (has_wrong_height) cad.distance(floors[storeys / 3], floors[storeys / 3 + 2], 7);
  // Drawing the tower isn't timed, only the solve.
  return seconds([&cad] { cad.solve(); });
}

void releases(benchmark::State& state) {
  const int storeys = static_cast<int>(state.range(0));
  double with = 0, without = 0;
  for (auto _ : state) {
    with += solve_tower(storeys, true);
    without += solve_tower(storeys, false);
  }
  state.counters["solves without"] = with / without;
}
BENCHMARK(releases)->Arg(4)->Arg(30)->Arg(300)->Unit(benchmark::kMillisecond);

}  // namespace
