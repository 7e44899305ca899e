/*
 * Tests how nodes are given levels by their distance in dimensions from what is moved, how a drag
 * holds a node for a time, and in which order a queue hands nodes out. Both suites share one
 * fixture, which supplies the graph, its lists and the driver. Tags written by the levelling are
 * also what the queue's comparison reads in minimum-move mode.
 */
#include "driver/drag_levels.h"

#include <gtest/gtest.h>

#include "driver/level_queue.h"
#include "support/graph.h"

namespace {

class levelling : public testing::Test, protected graph {
 protected:
  HXL3_g_node& unlevelled(HXL3_g_node& node) {
    // A tag of -1 means not reached, and a node that no dimension links to the start keeps it.
    node.tag = -1;
    return node;
  }
};

TEST_F(levelling, counts_the_dimensions_of_the_shortest_way) {
  HXL3_g_node &moved = unlevelled(point()), &near = unlevelled(line({{3, 0, 0}, {0, 0, 1}})),
              &far = unlevelled(plane({{0, 0, 5}, {0, 0, 1}})), &alone = unlevelled(point());
  dimension(HXL3_DISTANCE, moved, near);
  dimension(HXL3_PERPENDICULAR, near, far);
  moved.level_from(1, &moved);
  EXPECT_EQ((std::array{moved.tag, near.tag, far.tag, alone.tag}), (std::array{1, 2, 3, -1}));
  EXPECT_DOUBLE_EQ(near.measure, 3);

  // This shortcut leaves far one dimension from moved, so its level falls from 3 to 1 + 1 = 2 once
  // the old tags are cleared.
  dimension(HXL3_DISTANCE, moved, far);
  for (HXL3_g_node* node : {&moved, &near, &far}) unlevelled(*node);
  moved.level_from(1, &moved);
  EXPECT_EQ(far.tag, 2);

  HXL3_g_node* const dragged[] = {&alone, &moved};
  HXL3_tag_dragged_nodes(dragged);
  // The first node in the list gets the higher tag.
  EXPECT_EQ((std::array{alone.tag, moved.tag}), (std::array{4, 3}));
}

TEST_F(levelling, survives_a_long_chain) {
  HXL3_g_node& start = unlevelled(point());
  HXL3_g_node* last = &start;
  // A walk that called itself for each node could run out of stack on a chain this long.
  for (int i = 0; i < 100'000; ++i) {
    HXL3_g_node& next = unlevelled(point());
    dimension(HXL3_DISTANCE, *last, next);
    last = &next;
  }
  start.level_from(0, &start);
  EXPECT_EQ(last->tag, 100'000);
}

TEST_F(levelling, a_drag_turns_free_into_held_for_its_time) {
  HXL3_g_node& node = point();
  const int freedoms = node.freedoms;
  HXL3_flip_for_drag(node);
  EXPECT_EQ(node.raw_level, HXL3_level::dragged);
  EXPECT_EQ(node.free_dof(), 0);
  HXL3_restore_after_drag(node);
  EXPECT_EQ(node.raw_level, HXL3_level::free);
  EXPECT_EQ(node.freedoms, freedoms);
}

using level_queue = levelling;

TEST_F(level_queue, hands_out_the_best_node_and_passes_over_what_has_changed) {
  const auto by_measure = [](HXL3_level_queue::entry a, HXL3_level_queue::entry b) {
    // Negative puts a first: for measures 3 and 1 this gives 0 - 1 = -1, so the larger measure
    // leads.
    return (a.measure < b.measure) - (a.measure > b.measure);
  };
  HXL3_level_queue queue(&driver, by_measure);
  HXL3_g_node *a = &point(), *b = &point(), *c = &point();
  for (auto [node, measure] : {std::pair{a, 1.0}, {b, 3.0}, {c, 2.0}}) {
    node->measure = measure;
    queue.push(*node);
  }
  EXPECT_EQ(queue.next(), b);
  b->move_to_list(&lists.resolved_g_nodes);
  c->measure = 0.5;  // no longer what it was when it came in, but it has to come out
  // The entry for c was pushed with 2, ahead of a with 1, but at 0.5 it now has to wait behind a.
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
    // Swapping the two must turn the sign round, or the order in the queue would depend on which
    // one is asked about first.
    EXPECT_EQ(HXL3_compare_level_one(first, second), -HXL3_compare_level_one(second, first));
    return HXL3_compare_level_one(first, second) < 0;
  };
  EXPECT_TRUE(comes_before(body, tight));
  EXPECT_TRUE(comes_before(tight, loose));
  EXPECT_TRUE(comes_before(tight, twin)) << "the older of equals";

  driver.mode = HXL3_driver_mode::minimum_move;
  loose.tag = tight.tag = twin.tag = -1;
  // With no tag set, this mode turns the earlier order of these two round.
  EXPECT_TRUE(comes_before(loose, tight));
  tight.tag = 3;
  twin.tag = 2;
  EXPECT_TRUE(comes_before(tight, loose)) << "which can't be reached from what is moved";
  // Level 2 beats level 3, though tight is the older and their measures are equal.
  EXPECT_TRUE(comes_before(twin, tight));
}

}  // namespace
