/*
 * Walks drawn graphs from a start node and compares the letters met with the expected order. A
 * filter on the halves decides which ways the walk may take, and an optional last state decides up
 * to which state a half still lets it through. Two of the tests also check that the graph holds no
 * marks once the walk object is gone.
 */
#include "search/reached_nodes.h"

#include <gtest/gtest.h>

#include "search/drawn_graph.h"
#include "search/trees.h"

namespace {

constexpr auto across_all = [](const HXL3_h_node&) { return true; };

TEST(reached_nodes, come_depth_first_and_once) {
  drawn_graph g("a=b a=c b=d d=b c-e");
  std::string met;
  for (const HXL3_g_node& node : HXL3_reached_nodes(g['a'], across_all)) met += g.name(node);
  // From a the walk goes through b to d before it returns for c and e; the second way between b
  // and d doesn't bring d again.
  EXPECT_EQ(met, "abdce");

  met.clear();
  for (const HXL3_g_node& node : HXL3_reached_nodes(g['c'], HXL3_joins_identical)) met += g.name(node);
  EXPECT_EQ(met, "cabd");
  EXPECT_FALSE(g.has_marks());
}

TEST(reached_nodes, have_a_loop_when_two_ways_lead_to_one) {
  const auto has_loop = [](const char* drawing) {
    drawn_graph g(drawing);
    HXL3_reached_nodes reached(g['a'], HXL3_joins_identical);
    for ([[maybe_unused]] const HXL3_g_node& node : reached) continue;
    return reached.has_loop();
  };
  // The ring a, b, d, c is closed only by b-d, which the filter doesn't cross, so this is no loop.
  EXPECT_FALSE(has_loop("a=b a=c c=d b-d"));
  EXPECT_TRUE(has_loop("a=b a=b"));
  EXPECT_TRUE(has_loop("a=b b=c c=d d=b"));
}

TEST(reached_nodes, can_be_cut_short_and_added_to) {
  drawn_graph g("a=b b=c a=d d=e x=y");
  std::string met;
  {
    HXL3_reached_nodes reached(g['a'], across_all);
    for (HXL3_g_node& node : reached) {
      met += g.name(node);
      // Turning back at b leaves c unreached, and x, added at d, comes with its neighbour y before
      // e.
      if (&node == &g['b']) reached.turn_back();
      if (&node == &g['d']) reached.add(g['x']);
    }
    EXPECT_TRUE(reached.has_reached(g['y']));
    EXPECT_FALSE(reached.has_reached(g['c']));
  }
  EXPECT_EQ(met, "abdxye");
  EXPECT_FALSE(g.has_marks());
}

TEST(reached_nodes, lie_behind_halves_up_to_a_state) {
  drawn_graph g("a-b a-c a-d");
  g.half('a', 'c').set_pending();
  g.half('a', 'd').set_used();
  const auto count = [&](HXL3_h_state last) {
    int met = 0;
    for ([[maybe_unused]] const HXL3_g_node& node : HXL3_reached_nodes(g['a'], across_all, last)) ++met;
    return met;
  };
  // The start counts too: a and b make 2, the pending half adds c, the used one d.
  EXPECT_EQ(count(HXL3_h_state::open), 2);
  EXPECT_EQ(count(HXL3_h_state::pending), 3);
  EXPECT_EQ(count(HXL3_h_state::used), 4);
}

// Real models have chains of any length.
TEST(reached_nodes, need_no_stack_for_long_chains) {
  graph g;
  HXL3_g_node* const first = &g.point();
  HXL3_g_node* last = first;
  for (int i = 1; i < 200000; ++i) {
    HXL3_g_node& next = g.point();
    g.dimension(HXL3_DISTANCE, *last, next);
    last = &next;
  }
  int met = 0;
  for ([[maybe_unused]] const HXL3_g_node& node : HXL3_reached_nodes(*first, across_all)) ++met;
  EXPECT_EQ(met, 200000);
}

}  // namespace
