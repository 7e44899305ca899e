/*
 * Checks the order in which nodes leave the queue and the comparison that decides it. A comparison
 * gives a negative number when its first entry is to come out first. An entry carries the measure
 * its node had when pushed, so the node itself may change while it waits.
 */
#include "driver/level_queue.h"

#include <gtest/gtest.h>

#include "support/graph.h"

namespace {

class level_queue : public testing::Test, protected graph {};

TEST_F(level_queue, hands_out_the_best_node_and_passes_over_what_has_changed) {
  const auto by_measure = [](HXL3_level_queue::entry a, HXL3_level_queue::entry b) {
    // Negative when a has the larger measure: 3.0 against 1.0 gives 0 - 1, so the largest comes
    // out first.
    return (a.measure < b.measure) - (a.measure > b.measure);
  };
  HXL3_level_queue queue(&driver.node_lists, by_measure);
  HXL3_g_node *a = &point(), *b = &point(), *c = &point();
  for (auto [node, measure] : {std::pair{a, 1.0}, {b, 3.0}, {c, 2.0}}) {
    node->measure = measure;
    queue.push(*node);
  }
  EXPECT_EQ(queue.next(), b);
  b->move_to_list(&lists.resolved_g_nodes);
  c->measure = 0.5;  // no longer what it was when it came in, but it has to come out
  // c went in with 2.0, ahead of a with 1.0, but at 0.5 it has to wait until a is gone.
  EXPECT_EQ(queue.next(), a);
  a->move_to_list(&lists.resolved_g_nodes);
  EXPECT_EQ(queue.next(), c);
  c->move_to_list(&lists.resolved_g_nodes);
  EXPECT_EQ(queue.next(), nullptr);
}

TEST_F(level_queue, takes_sets_first_and_then_what_the_mode_prefers) {
  HXL3_g_node &loose = point(), &tight = point(), &twin = point(), &body = rigid_set();
  tight.measure = twin.measure = 2.0;
  const auto comes_before = [](HXL3_g_node& a, HXL3_g_node& b) {
    const HXL3_level_queue::entry first{&a, a.measure}, second{&b, b.measure};
    // Swapping the arguments has to flip the sign, or the order would depend on which entry is
    // passed first.
    EXPECT_EQ(HXL3_compare_level_one(first, second), -HXL3_compare_level_one(second, first));
    return HXL3_compare_level_one(first, second) < 0;
  };
  EXPECT_TRUE(comes_before(body, tight));
  EXPECT_TRUE(comes_before(tight, loose));
  EXPECT_TRUE(comes_before(tight, twin)) << "the older of equals";

  driver.mode = HXL3_driver_mode::minimum_move;
  // With equal tags, loose now beats tight, the reverse of the result above. Once the tags differ
  // they decide: 2 goes ahead of 3, and 3 ahead of -1.
  loose.tag = tight.tag = twin.tag = -1;
  EXPECT_TRUE(comes_before(loose, tight));
  tight.tag = 3;
  twin.tag = 2;
  EXPECT_TRUE(comes_before(tight, loose)) << "which can't be reached from what is moved";
  EXPECT_TRUE(comes_before(twin, tight));
}

}  // namespace
