// Comparison with Ceres on large rigid structures without fixed geometry, most of which have to be solved
// simultaneously. `1_hxl3` and `3_ceres` are seconds per geometry, constant for linear growth. `5_ratio` is
// our time divided by that of Ceres.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <ctime>
#include <map>
#include <random>
#include <utility>
#include <vector>

#include "ceres_model.h"
#include "keep_memory.h"

namespace {

using in_memory::geometry;

constexpr vec up{0, 0, 1};

// Its geometry is drawn with a small error.
struct structure {
  explicit structure(unsigned number) : random_(number) {}

  application app{1e-8, 1000};
  std::vector<geometry*> made;
  // The exact position of each geometry, at the same index as in `made`. Lengths are taken from
  // here and not from the drawing, so all dimensions of a structure agree with each other.
  std::vector<vec> solution;
  std::vector<in_memory::dimension*> dimensions;
  std::vector<std::pair<int, int>> pairs;  // with a distance or contact
  geometry* paper = nullptr;               // the common plane of a flat structure

  double number(double by = 1) { return std::uniform_real_distribution(-by, by)(random_); }
  int pick(int from, int to) { return std::uniform_int_distribution(from, to)(random_); }

  // Has to come before any point or circle, because add and drawn look at `paper` for each new
  // geometry.
  void lay_on_paper() { paper = app.fixed(app.plane({}, up)); }
  int point(const vec& at) { return add(app.point(drawn(at)), at); }
  int circle(const vec& at, double radius) { return add(app.circle(drawn(at), up, radius), at); }
  void bar(int a, int b) {
    dimensions.push_back(app.distance(made[a], made[b], length(solution[a] - solution[b])));
    pairs.push_back({a, b});
  }
  // Carries no length of its own, so the two solution positions must already be as far apart as
  // the circles touch.
  void touch(int a, int b) {
    dimensions.push_back(app.tangent(made[a], made[b]));
    pairs.push_back({a, b});
  }
  // Compares distances and not positions, since a structure without fixed points may end up
  // anywhere.
  bool has_all_distances() const {
    return std::ranges::all_of(pairs, [this](const std::pair<int, int>& each) {
      const auto& [a, b] = each;
      return std::abs(length(made[a]->at - made[b]->at) - length(solution[a] - solution[b])) < 1e-7;
    });
  }

 private:
  vec drawn(const vec& at) {
    constexpr double error = 0.02;
    // Flat structures are drawn exactly in their plane, with errors only within it.
    return at + vec{number(error), number(error), paper ? 0 : number(error)};
  }
  int add(geometry* g, const vec& at) {
    made.push_back(g);
    solution.push_back(at);
    if (paper) dimensions.push_back(app.coincident(g, paper));
    return static_cast<int>(made.size()) - 1;
  }

  std::mt19937 random_;
};

// A geodesic dome: each edge of an icosahedron is divided into n.
void dome(structure& s, int n) {
  const double t = (1 + std::sqrt(5.0)) / 2;
  const vec corners[] = {{-1, t, 0},  {1, t, 0},  {-1, -t, 0}, {1, -t, 0}, {0, -1, t},  {0, 1, t},
                         {0, -1, -t}, {0, 1, -t}, {t, 0, -1},  {t, 0, 1},  {-t, 0, -1}, {-t, 0, 1}};
  constexpr int faces[][3] = {{0, 11, 5}, {0, 5, 1},  {0, 1, 7},   {0, 7, 10}, {0, 10, 11},
                              {1, 5, 9},  {5, 11, 4}, {11, 10, 2}, {10, 7, 6}, {7, 1, 8},
                              {3, 9, 4},  {3, 4, 2},  {3, 2, 6},   {3, 6, 8},  {3, 8, 9},
                              {4, 9, 5},  {2, 4, 11}, {6, 2, 10},  {8, 6, 7},  {9, 8, 1}};
  std::map<std::array<long long, 3>, int> known;
  std::map<std::pair<int, int>, bool> bars;
  const auto node = [&](const vec& at) {
    // Faces that share an edge compute its nodes from different corners, with different rounding.
    // Rounding to 1e-5 makes them the same key, so the faces are joined there.
    const std::array key{std::llround(at.x * 1e5), std::llround(at.y * 1e5), std::llround(at.z * 1e5)};
    const auto [place, is_new] = known.try_emplace(key);
    const vec out = n * unit(at);
    // Scaling by n keeps the bars about one long for any n. The other terms flatten the sphere and
    // bend it along x.
    if (is_new) place->second = s.point({out.x, out.y, 0.8 * out.z + 0.1 * out.x * out.x / n});
    return place->second;
  };
  const auto bar = [&](int a, int b) {
    // The sorted pair makes bar(5, 3) the same as bar(3, 5), and exchange returns true if it is
    // already there. Edges between two faces are met twice.
    if (!std::exchange(bars[std::minmax(a, b)], true)) s.bar(a, b);
  };
  for (const auto& [a, b, c] : faces) {
    const auto at = [&](int i, int k) {
      return node((1.0 / n) *
                  (double(n - i - k) * corners[a] + double(i) * corners[b] + double(k) * corners[c]));
    };
    // Visits only the triangles that point the same way as the face; the inverted ones between
    // them have the same sides. This gives 10n² + 2 nodes and 30n² bars, for n = 10 1,002 and
    // 3,000, which is 3 * 1,002 - 6 and just enough for a rigid body.
    for (int i = 0; i < n; ++i)
      for (int k = 0; i + k < n; ++k) {
        const int triangle[] = {at(i, k), at(i + 1, k), at(i, k + 1)};
        for (int side = 0; side < 3; ++side) bar(triangle[side], triangle[(side + 1) % 3]);
      }
  }
}

// Circles that touch their six neighbours, in n rings around the first.
void sheet(structure& s, int n) {
  s.lay_on_paper();
  std::map<std::pair<int, int>, int> known;
  for (int i = -n; i <= n; ++i)
    for (int k = std::max(-n, -n - i); k <= std::min(n, n - i); ++k) {
      const int made = known[{i, k}] = s.circle({2.0 * i + k, std::sqrt(3.0) * k, 0}, 1);
      s.dimensions.push_back(s.app.radius(s.made[made], 1));
    }
  for (const auto& [at, made] : known)
    for (const auto& [i, k] : {std::pair{1, 0}, {0, 1}, {-1, 1}})
      if (const auto other = known.find({at.first + i, at.second + k}); other != known.end())
        s.touch(made, other->second);
}

// A space frame of n by n pyramids, over-constrained but consistent.
void frame(structure& s, int n) {
  // There are 8n² bars: for n = 22 these are 3,872, while 1,013 points need 3 * 1,013 - 6 = 3,033.
  // The surplus is consistent because all lengths come from the same solution.
  std::map<std::pair<int, int>, int> top, low;
  for (int i = 0; i <= n; ++i)
    for (int k = 0; k <= n; ++k)
      top[{i, k}] = s.point({double(i), double(k), 1 + 0.05 * std::sin(i) * std::cos(k)});
  for (int i = 0; i < n; ++i)
    for (int k = 0; k < n; ++k) {
      low[{i, k}] = s.point({i + 0.5, k + 0.5, 0.3});
      for (const int a : {0, 1})
        for (const int b : {0, 1}) s.bar(low[{i, k}], top[{i + a, k + b}]);
    }
  for (const auto* layer : {&top, &low})
    for (const auto& [at, made] : *layer)
      for (const auto& [i, k] : {std::pair{1, 0}, {0, 1}})
        if (const auto other = layer->find({at.first + i, at.second + k}); other != layer->end())
          s.bar(made, other->second);
}

// A triangle whose sides are strips of n triangles each.
void strips(structure& s, int n) {
  s.lay_on_paper();
  const vec at[] = {{0, 0, 0}, {0.5 * n, 0, 0}, {0.25 * n, 0.4 * n, 0}};
  // Neighbouring strips share these points, which is all that joins them.
  const int corners[] = {s.point(at[0]), s.point(at[1]), s.point(at[2])};
  for (int side = 0; side < 3; ++side) {
    const int next = (side + 1) % 3;
    const vec along = (1.0 / n) * (at[next] - at[side]), aside = 0.4 * unit(cross(up, along));
    int last = corners[side], above = s.point(at[side] + 0.5 * along + aside);
    s.bar(last, above);
    for (int i = 1; i <= n; ++i) {
      const int below = i == n ? corners[next] : s.point(at[side] + double(i) * along);
      s.bar(below, last);
      s.bar(below, above);
      // The last triangle ends in the shared corner and needs no further point above. In total
      // there are 6n points and 12n - 3 bars, twice the points less 3, so no bar is redundant in
      // the plane.
      if (i == n) break;
      const int made = s.point(at[side] + (i + 0.5) * along + aside);
      s.bar(made, above);
      s.bar(made, below);
      last = below;
      above = made;
    }
  }
}

// A rigid body of points, each with distances from three of the last ones.
std::vector<int> add_heap(structure& s, int n, int reach, const vec& start, const vec& growth) {
  std::vector<int> heap;
  for (int i = 0; i < n; ++i) {
    const int made = s.point(start + double(i) * growth + vec{s.number(3), s.number(3), s.number(3)});
    // The candidates are the last `reach` points, or all of them while there are fewer. `reach`
    // must be at least 3 for the three picks below.
    std::vector<int> near(heap.end() - std::min(i, reach), heap.end());
    for (int k = 0; k < std::min(i, 3); ++k) {
      // A partial shuffle: the pick from k onwards cannot return an earlier one, so the bars of a
      // point go to different points.
      std::swap(near[k], near[s.pick(k, static_cast<int>(near.size()) - 1)]);
      s.bar(made, near[k]);
    }
    heap.push_back(made);
  }
  return heap;
}

// Two rigid bodies that are joined by six bars.
void heaps(structure& s, int n) {
  const std::vector<int> one = add_heap(s, n, 8, {}, {0.05, 0, 0}),
                         other = add_heap(s, n, 8, {12, 0, 0}, {0.05, 0, 0});
  // Both ends run through six different points of their heap. With n = 500 the step is 83, and the
  // first bar joins point 0 with point 166. The heaps have 3n - 6 bars each, so six more make 3 *
  // 2n - 6, just enough for one rigid body.
  for (int i = 0; i < 6; ++i) s.bar(one[i * (n / 6)], other[(5 * i + 2) % 6 * (n / 6)]);
}

// Steps of 0.5 draw the heap out to a long truss: 1,000 points span about 500.
void net(structure& s, int n) { add_heap(s, n, 12, {}, {0.5, 0, 0}); }

double seconds_of(auto solve) {
  const std::clock_t start = std::clock();
  solve();
  return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}

void solve(benchmark::State& state, void (*draw)(structure&, int)) {
  double ours = 0.0, of_ceres = 0.0, count = 0.0;
  bool is_solved = true, is_solved_by_ceres = true;
  unsigned number = 0;
  for (auto _ : state) {
    structure s(++number);
    draw(s, static_cast<int>(state.range(0)));
    ceres_model equations;
    // Has to come before evaluate, so that Ceres starts from the drawing and not from our
    // solution.
    for (const in_memory::dimension* each : s.dimensions) equations.add(*each);
    s.app.system();
    ours += seconds_of([&] { s.app.evaluate(); });
    // One failure in any iteration makes the counter 0 for the whole run.
    is_solved &= s.has_all_distances();
    of_ceres += seconds_of([&] { is_solved_by_ceres &= equations.solve(); });
    count += static_cast<double>(s.made.size());
  }
  state.counters["1_hxl3"] = ours / count;
  state.counters["2_solved"] = is_solved;
  state.counters["3_ceres"] = of_ceres / count;
  state.counters["4_solved"] = is_solved_by_ceres;
  state.counters["5_ratio"] = ours / of_ceres;
}

// About 1,000, 3,000 and 10,000 geometries.
template <int... sizes>
void of_sizes(benchmark::internal::Benchmark* each) {
  for (const int n : {sizes...}) each->Arg(n)->Iterations(10)->Unit(benchmark::kMillisecond);
}

// The initializer runs before main, and so before any benchmark; the value itself only gives the
// call a place.
const bool has_memory = (keep_memory(), true);

}  // namespace

BENCHMARK_CAPTURE(solve, dome, dome)->Apply(of_sizes<10, 17, 31>);
BENCHMARK_CAPTURE(solve, sheet, sheet)->Apply(of_sizes<18, 31, 57>);
BENCHMARK_CAPTURE(solve, frame, frame)->Apply(of_sizes<22, 38, 70>);
BENCHMARK_CAPTURE(solve, strips, strips)->Apply(of_sizes<170, 500, 1700>);
BENCHMARK_CAPTURE(solve, heaps, heaps)->Apply(of_sizes<500, 1500, 5000>);
BENCHMARK_CAPTURE(solve, net, net)->Apply(of_sizes<1000, 3000, 10000>);
