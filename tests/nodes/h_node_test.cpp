#include "nodes/h_node.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "support/graph.h"

namespace {

// States of the halves in the order of the ring; the first pending one in capitals.
std::string ring(const HXL3_g_node& node) {
  std::string states;
  for (const HXL3_h_node& half : node.h_nodes)
    states += &half == node.first_pending ? 'P' : "opu"[static_cast<int>(half.state())];
  return states;
}

TEST(half_edges, stand_in_the_order_open_pending_used) {
  graph g;
  HXL3_g_node& hub = g.point();
  std::vector<HXL3_h_node*> half;
  for (int i = 0; i < 5; ++i) half.push_back(&g.dimension(HXL3_DISTANCE, hub, g.point()).h_node_1());
  EXPECT_EQ(hub.h_count, 5);

  half[2]->set_state_2();
  half[0]->set_state_1();
  EXPECT_EQ(ring(hub), "oooPu");
  half[1]->set_state_1();
  half[3]->set_state_1();
  half[4]->set_state_1();
  EXPECT_EQ(ring(hub), "Ppppu");
  EXPECT_EQ(hub.first_pending, half[0]);

  half[2]->set_state_1();  // used ones can't be taken up
  EXPECT_EQ(ring(hub), "Ppppu");
  half[0]->set_state_0();
  EXPECT_EQ(ring(hub), "oPppu");
  for (HXL3_h_node* h : half) h->set_state_2();
  EXPECT_EQ(ring(hub), "uuuuu");
  half[3]->set_state_0();
  half[3]->set_state_1();  // all others are used
  EXPECT_EQ(ring(hub), "Puuuu");
}

TEST(half_edges, open_ones_can_be_walked_while_they_leave) {
  graph g;
  HXL3_g_node& hub = g.point();
  for (int i = 0; i < 4; ++i) g.dimension(HXL3_DISTANCE, hub, g.point());
  hub.h_nodes.first()->set_state_2();
  int met = 0;
  for (HXL3_h_node& half : HXL3_removable(HXL3_open_h_nodes(hub))) {
    half.set_state_2();
    ++met;
  }
  EXPECT_EQ(met, 3);
  for ([[maybe_unused]] HXL3_h_node& half : HXL3_open_h_nodes(hub)) ADD_FAILURE();
}

// Whatever the stages do to the graph, in whatever order, its order must hold.
TEST(half_edges, keep_their_order_through_any_changes) {
  for (unsigned seed = 0; seed < 20; ++seed) {
    graph g;
    std::mt19937 random(seed);
    const auto below = [&](std::size_t n) { return random() % n; };
    std::vector<HXL3_g_node*> nodes;
    const auto add_node = [&] { nodes.push_back(&g.point()); };
    for (int i = 0; i < 6; ++i) add_node();

    for (int step = 0; step < 1500; ++step) {
      HXL3_g_node& node = *nodes[below(nodes.size())];
      const std::vector<HXL3_g_node::h_node_list*> rings = {&node.h_nodes, &node.set_aside_h_nodes,
                                                            &node.minimum_h_nodes};
      HXL3_h_node* half = rings[below(8) < 5 ? 0 : below(3)]->first();
      for (std::size_t i = below(10); half && i > 0; --i) half = static_cast<HXL3_h_node*>(half->next());

      const std::size_t change = below(100);
      if (change < 20 || !half) {
        g.dimension(HXL3_DISTANCE, node, *nodes[below(nodes.size())]);
      } else if (change < 30) {
        half->set_state_0();
      } else if (change < 45) {
        half->set_state_1();
      } else if (change < 55) {
        half->set_state_2();
      } else if (change < 60) {
        half->set_aside();
      } else if (change < 65) {
        half->restore_set_aside();
      } else if (change < 70) {
        half->set_minimum();
      } else if (change < 75) {
        half->restore_minimum();
      } else if (change < 90) {
        half->move_to_g_node(*nodes[below(nodes.size())]);
      } else if (change < 98) {
        half->d_node().destroy();
      } else {
        std::erase(nodes, &node);
        node.destroy();
        add_node();
      }
      for (const HXL3_g_node* each : nodes) ASSERT_TRUE(each->check_h_nodes()) << "seed " << seed << " step " << step;
    }
  }
}

}  // namespace
