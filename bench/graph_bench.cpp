// What a node of the constraint graph takes: bytes, and the time to add, link and erase it, which is the same
// whatever the size of the graph.

#include <benchmark/benchmark.h>
#include <malloc.h>

#include "application/application.h"

namespace {

std::size_t bytes_in_use() {
  const struct mallinfo2 heap = mallinfo2();
  return heap.uordblks + heap.hblkhd;
}

// The manager's share, with all that hangs on a node.
void memory(benchmark::State& state) {
  constexpr int n = 10000;
  for (auto _ : state) {
    application app;
    app.system();
    const auto bytes_each = [&] {  // of the objects that the manager hasn't heard of
      const std::size_t before = bytes_in_use();
      app.system();
      return static_cast<double>(bytes_in_use() - before) / n;
    };
    std::vector<in_memory::geometry*> points;
    for (int i = 0; i <= n; ++i) points.push_back(app.point({1.0 * i, 0, 0}));
    state.counters["point_node"] = bytes_each();
    for (int i = 0; i < n; ++i) app.distance(points[i], points[i + 1], 1);
    state.counters["dimension_node"] = bytes_each();
  }
}

void add_link_erase(benchmark::State& state) {
  application app;
  for (int i = 0; i < state.range(0); ++i) app.point({1.0 * i, 0, 0});
  in_memory::geometry* neighbour = app.point({});
  HXL3_dimension_system* system = app.system();

  in_memory::geometry newcomer;
  in_memory::dimension link;
  link.first.on = &newcomer;
  link.second.on = neighbour;
  for (auto _ : state) {
    HXL3_g_node* node = HXL3_add_g(system, &newcomer);
    HXL3_add_d(system, &link, node, neighbour->node);
    HXL3_erase_g(system, node);
  }
}

}  // namespace

BENCHMARK(memory)->Iterations(1);
BENCHMARK(add_link_erase)->RangeMultiplier(10)->Range(100, 100000);
