// All passes together.

#include <gtest/gtest.h>

#include <set>
#include <tuple>

#include "graph/preproc/prepared_application.h"

namespace {

class preprocessing : public testing::Test, protected prepared_application {};

TEST_F(preprocessing, leaves_the_graph_as_the_application_made_it) {
  auto *plate = app.fixed(app.plane({}, {0, 0, 1})), *hole = app.fixed(app.cylinder({}, {0, 0, 1}, 1));
  auto *shaft = app.cylinder({1, 1, 1}, {0, 0, 1}, 1), *head = app.plane({1, 1, 1}, {0, 0, 1});
  auto *tip = app.point({1, 1, -1}), *edge = app.circle({2, 2, 2}, {1, 0, 0}, 1);
  app.set({shaft, head});
  app.concentric(shaft, hole);
  app.coincident(head, plate);
  app.coincident(edge, plate);
  app.coincident(edge, hole);
  app.concentric(tip, shaft);
  app.distance(tip, head, 2)->rigidity = HXL3_DIMENSION_RIGID;
  app.symmetric(tip, app.point({3, 0, 0}), plate);
  const auto graph = [&] {
    const HXL3_node_lists& lists = prepare().node_lists;
    std::multiset<std::tuple<const HXL3_d_node*, const HXL3_g_node*, const HXL3_g_node*, bool>> edges;
    for (const HXL3_d_node& d : lists.d_nodes)
      if (!d.is_star()) edges.emplace(&d, d.g_node_1(), d.g_node_2(), d.is_set_aside());
    return std::tuple(edges, lists.unknown_g_nodes.count(), lists.extra_d_nodes.count(),
                      lists.r_nodes.count());
  };
  const auto before = graph();
  app.evaluate();
  EXPECT_EQ(graph(), before);
}

}  // namespace
