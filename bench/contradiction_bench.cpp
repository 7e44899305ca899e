// The cost of a conflict. Blocks are assembled by mates of their faces and axes, and one more mate
// contradicts them. Columns are the time of the evaluation relative to the model without this mate: the
// median, and `most` for the 90th percentile. `is_left_standing` measures the next evaluation, after a
// consistent mate was added.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <ctime>
#include <random>
#include <vector>

#include "application/application.h"

namespace {

using in_memory::geometry;

const vec axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
double along(const vec& v, int axis) { return axis == 0 ? v.x : axis == 1 ? v.y : v.z; }

struct block {
  vec middle, half;
  geometry* faces[3][2];  // by axis, and in its negative and positive direction
  geometry* holes[3];
  geometry* corner;

  double coordinate_of(int axis, int side) const {
    return along(middle, axis) + (2 * side - 1) * along(half, axis);
  }
};

class assembly {
 public:
  assembly(int parts, unsigned seed) : random_(seed) {
    add({0, 0, 0}, {5, 5, 1});
    while (std::ssize(blocks_) < parts) {
      const int last = static_cast<int>(blocks_.size()) - 1, axis = any(3);
      const vec half{1.0 + any(3), 1.0 + any(3), 1.0 + any(3)};
      const block& base = blocks_[any(2) ? last : any(last + 1)];
      const int on = static_cast<int>(&base - blocks_.data());
      add(base.middle + (along(base.half, axis) + along(half, axis)) * axes[axis], half);
      mate(on, last + 1, axis, 1, 0);
      const int across = (axis + 1) % 3;
      if (any(2)) {
        app_.coincident(blocks_[on].holes[axis], blocks_[last + 1].holes[axis]);
        if (any(2)) app_.parallel(blocks_[on].faces[across][0], blocks_[last + 1].faces[across][0]);
      } else {
        mate(on, last + 1, across, any(2), any(2));
        if (any(2)) mate(on, last + 1, (axis + 2) % 3, any(2), any(2));
      }
    }
  }

  void add_conflicting_mate() {
    const int second = 1 + any(static_cast<int>(blocks_.size()) - 1), first = any(second), axis = any(3);
    const block &a = blocks_[first], &b = blocks_[second];
    switch (any(4)) {
      case 0: mate(first, second, axis, any(2), any(2), 1.5); break;
      case 1: app_.coincident(a.holes[axis], b.holes[axis]); break;
      case 2: app_.angle(a.faces[axis][0], b.faces[axis][0], 1.1); break;
      default: app_.distance(a.corner, b.corner, 4 * length(b.middle - a.middle) + 0.7);
    }
  }

  void add_consistent_mate() {
    const int parts = static_cast<int>(blocks_.size()), second = 1 + any(parts - 1), axis = any(3);
    app_.parallel(blocks_[any(second)].faces[axis][0], blocks_[second].faces[axis][0]);
  }

  // Returns the processor time in milliseconds.
  double evaluate() {
    app_.system();
    const std::clock_t start = std::clock();
    app_.evaluate();
    return 1e3 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
  }
  bool is_satisfied() const { return static_cast<bool>(app_.satisfied()); }

 private:
  int any(int count) { return static_cast<int>(random_() % static_cast<unsigned>(count)); }

  void add(const vec& middle, const vec& half) {
    block made{middle, half, {}, {}, app_.point(middle + half)};
    geometry* body = app_.set({made.corner});
    for (int axis = 0; axis < 3; ++axis) {
      app_.move_to_set(made.holes[axis] = app_.line(middle, axes[axis]), body);
      for (int side : {0, 1}) {
        const double sign = 2 * side - 1;
        const vec at = middle + sign * along(half, axis) * axes[axis];
        app_.move_to_set(made.faces[axis][side] = app_.plane(at, sign * axes[axis]), body);
      }
    }
    if (blocks_.empty()) app_.fixed(body);
    blocks_.push_back(made);
  }
  void mate(int first, int second, int axis, int side1, int side2, double more = 0) {
    const block &a = blocks_[first], &b = blocks_[second];
    app_.distance(a.faces[axis][side1], b.faces[axis][side2],
                  std::abs(a.coordinate_of(axis, side1) - b.coordinate_of(axis, side2)) + more);
  }

  application app_;
  std::mt19937 random_;
  std::vector<block> blocks_;
};

void conflicting_mate(benchmark::State& state, bool is_left_standing) {
  const int parts = static_cast<int>(state.range(0));
  std::vector<double> ratios;
  for (auto _ : state)
    for (unsigned seed = 0; seed < 200; ++seed) {
      assembly consistent(parts, seed), conflicting(parts, seed);
      conflicting.add_conflicting_mate();
      const double without = consistent.evaluate();
      double with = conflicting.evaluate();
      if (is_left_standing) {
        conflicting.add_consistent_mate();
        with = conflicting.evaluate();
      }
      if (!conflicting.is_satisfied()) ratios.push_back(with / std::max(without, 1e-3));
    }
  std::ranges::sort(ratios);
  state.counters["median"] = ratios[ratios.size() / 2];
  state.counters["most"] = ratios[ratios.size() * 9 / 10];
}

// Links between two posts, which are a little too short to reach. The proof of this (the strategy
// "contradiction" in place/joint_search.cpp) saves a search for the places of all joints, which would take
// eight times as long.
void chain_too_short(benchmark::State& state) {
  const int links = static_cast<int>(state.range(0));
  for (auto _ : state) {
    state.PauseTiming();
    application app;
    std::vector<geometry*> joints;
    for (int i = 0; i <= links; ++i)
      joints.push_back(app.point({i * (1 + 0.05 / links), 0.01 * std::sin(i), 0}));
    for (geometry* post : {joints.front(), joints.back()}) app.fixed(post);
    for (int i = 0; i < links; ++i) app.distance(joints[i], joints[i + 1], 1);
    state.ResumeTiming();
    app.evaluate();
  }
}

}  // namespace

void sizes(benchmark::internal::Benchmark* parts) {
  for (int count : {3, 10, 30, 100, 300}) parts->Arg(count);
  parts->Iterations(1)->Unit(benchmark::kMillisecond);
}
BENCHMARK_CAPTURE(conflicting_mate, is_new, false)->Apply(sizes);
BENCHMARK_CAPTURE(conflicting_mate, is_left_standing, true)->Apply(sizes);
BENCHMARK(chain_too_short)->Arg(20)->Arg(300)->Unit(benchmark::kMillisecond);
