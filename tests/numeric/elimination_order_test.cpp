/*
 * Ties 101 points into a ring, each held to the next two by a distance, and checks that the
 * elimination order covers all coordinates while its blocks stay small.
 */
#include "numeric/elimination_order.h"

#include <gtest/gtest.h>

#include "numeric/row_assembly.h"
#include "numeric/subdiagram.h"
#include "support/graph.h"

namespace {

// Whatever the order of the unknowns.
TEST(elimination_order, leaves_most_of_the_factor_of_a_ring_empty) {
  constexpr int count = 101, step = 37;
  graph g;
  std::vector<HXL3_g_node*> points;
  std::vector<HXL3_v_node*> distances;
  for (int i = 0; i < count; ++i) points.push_back(&g.point({std::cos(i), std::sin(i), 0.1 * i}));
  for (int i = 0; i < count; ++i)
    for (const int next : {1, 2})
      distances.push_back(&g.dimension(HXL3_DISTANCE, *points[i], *points[(i + next) % count], 1));

  HXL3_subdiagram system(10);
  // 37 and 101 share no factor, so i * step % count visits each point once: 0, 37, 74, 10 and so
  // on.
  for (int i = 0; i < count; ++i) system.add_unknown(*points[i * step % count]);
  HXL3_build_rows(system, distances);
  const std::vector<HXL3_supernode> blocks = HXL3_elimination_order(system);
  std::size_t columns = 0, places = 0;
  for (const HXL3_supernode& each : blocks) {
    columns += each.columns.size();
    places += each.columns.size() * (each.columns.size() + each.border.size());
  }
  EXPECT_EQ(columns, 3 * count);
  // A single block of all 303 columns would take 303 * 303 = 91809 places; the limit is 9696.
  EXPECT_LT(places, 32 * columns);
}

}  // namespace
