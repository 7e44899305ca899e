#include <gtest/gtest.h>

#include "search/drawn_graph.h"

namespace {

// Inside a rigid set: distances that differ by less than the resolution, angles that differ by their sense.
TEST(equivalent_constraints, ask_for_the_same) {
  struct row {
    HXL3_d_type type;
    double value, other;
    bool is_same;
  };
  for (const row& expected :
       {row{HXL3_DISTANCE, 10, 10 + 5e-9, true}, row{HXL3_DISTANCE, 10, 10 + 2e-8, false},
        row{HXL3_ANGLE, 0.5, -0.5, true}, row{HXL3_ANGLE, 0.5, 0.6, false},
        row{HXL3_PERPENDICULAR, 0, 0, true}, row{HXL3_PARALLEL, 0, 0, false}}) {
    drawn_graph g;
    g.rigid_set('s', "ab");
    for (const char* name : {"a", "b"}) {
      g.relate(g.relations.same_centre, name);
      g.relate(g.relations.parallel, name);
    }
    const HXL3_h_node& half = g.dimension(expected.type, g['a'], g['b'], expected.value).h_node_1();
    const HXL3_h_node& same = g.dimension(expected.type, g['a'], g['b'], expected.other).h_node_1();
    EXPECT_FALSE(half.is_equivalent(half));
    EXPECT_EQ(half.is_equivalent(same), expected.is_same) << expected.type << ' ' << expected.other;
  }
}

// Known geometry doesn't turn, so chains that end there are as good as a whole one.
TEST(chains_of_parallels, link_two_lines_in_either_order) {
  struct row {
    const char* drawing;
    std::string known;
    bool are_linked;
  };
  for (const row& expected :
       {row{"a|x x|b", "", true}, row{"a|x x-b", "", false}, row{"a|x x|b", "a", true},
        row{"a|x b|y", "xy", true}, row{"a|x b|y", "ay", true}, row{"a|x b|y", "x", false}}) {
    drawn_graph g(expected.drawing);
    g.relate(g.relations.parallel, "ab");
    for (char name : expected.known) g[name].toggle_fixed();
    EXPECT_EQ(g['a'].parallel_and_chain_linked(g['b']), expected.are_linked) << expected.drawing;
    EXPECT_EQ(g['b'].parallel_and_chain_linked(g['a']), expected.are_linked) << expected.drawing;
  }
}

}  // namespace
