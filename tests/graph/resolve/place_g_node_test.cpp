#include <gtest/gtest.h>

#include "application/model.h"
#include "nodes/quantities/r_node.h"
#include "support/graph.h"

namespace {

TEST(placing, gives_a_geometry_the_radius_that_is_asked_for) {
  struct row {
    double asked;
    HXL3_solve_state state;
    bool is_done;
    double radius;
  };
  for (const row& expected :
       {row{5, HXL3_solve_state::solved, true, 5}, row{5, HXL3_solve_state::unsolved, true, 3},
        row{0, HXL3_solve_state::solved, false, 3}}) {
    in_memory::dimension told;
    told.type = HXL3_RADIUS;
    told.value = expected.asked;
    graph g;
    HXL3_g_node& round = g.circle({{0, 0, 0}, {0, 0, 1}, 3});
    (new HXL3_r_node(round, g.lists.r_nodes, &told))->update_from_application();
    round.solve_state = expected.state;
    EXPECT_EQ(round.place_radius(), expected.is_done);
    EXPECT_DOUBLE_EQ(round.geometry->radius(), expected.radius);
  }
}

// What is known, or placed with others, keeps its place.
TEST(placing, leaves_alone_what_goes_along) {
  graph g;
  HXL3_g_node &known = g.point(), &grouped = g.point(), &unsolved = g.point();
  known.toggle_fixed();
  grouped.freedom_status.code = HXL3_g_node::goes_along;
  for (HXL3_g_node* node : {&known, &grouped}) node->solve_state = HXL3_solve_state::solved;
  for (HXL3_g_node* node : {&known, &grouped, &unsolved}) EXPECT_TRUE(node->compute_position(true));
  EXPECT_EQ(known.solve_state, HXL3_solve_state::placed);
  EXPECT_EQ(grouped.solve_state, HXL3_solve_state::solved);
}

}  // namespace
