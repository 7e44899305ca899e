/*
 * Numbers nodes outwards from a start and checks the tags they end up with. Each dimension crossed
 * adds one, the shortest way counts, and -1 marks what was not reached. The tests level first and
 * tag the dragged nodes afterwards, since those get numbers above the levels.
 */
#include "driver/levelling.h"

#include <gtest/gtest.h>

#include "support/graph.h"

namespace {

class levelling : public testing::Test, protected graph {
 protected:
  HXL3_g_node& unlevelled(HXL3_g_node& node) {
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

  dimension(HXL3_DISTANCE, moved, far);
  // Back to -1, so that the first numbering can't show through. The direct dimension now makes far
  // 2 instead of 3.
  for (HXL3_g_node* node : {&moved, &near, &far}) unlevelled(*node);
  moved.level_from(1, &moved);
  EXPECT_EQ(far.tag, 2);

  HXL3_g_node* const dragged[] = {&alone, &moved};
  HXL3_tag_dragged_nodes(dragged);
  // The highest level is 2, so the dragged nodes get 3 and 4, the first in the list the highest.
  EXPECT_EQ((std::array{alone.tag, moved.tag}), (std::array{4, 3}));
}

// What isn't levelled would be placed first, and the moved body would have to give way.
TEST_F(levelling, reaches_whole_bodies_through_their_members) {
  HXL3_g_node &a = unlevelled(point()), &b = unlevelled(point()), &c = unlevelled(point()),
              &d = unlevelled(point());
  HXL3_g_node &moved = unlevelled(rigid_set({&a})), &body = unlevelled(rigid_set({&b, &c}));
  dimension(HXL3_DISTANCE, a, b);
  dimension(HXL3_DISTANCE, c, d);
  a.level_from(1, &a);
  // Membership costs no step: moved shares the 1 of its member a, and body and c share the 2 of b.
  // Only the dimension from c to d adds another.
  EXPECT_EQ((std::array{moved.tag, b.tag, body.tag, c.tag, d.tag}), (std::array{1, 2, 2, 2, 3}));

  HXL3_g_node* const dragged[] = {&a};
  HXL3_tag_dragged_nodes(dragged);
  EXPECT_EQ((std::array{a.tag, moved.tag}), (std::array{4, 4}));
}

TEST_F(levelling, survives_a_long_chain) {
  HXL3_g_node& start = unlevelled(point());
  HXL3_g_node* last = &start;
  // At this length, a recursion that goes one call deeper for each node could exhaust the stack.
  for (int i = 0; i < 100'000; ++i) {
    HXL3_g_node& next = unlevelled(point());
    dimension(HXL3_DISTANCE, *last, next);
    last = &next;
  }
  start.level_from(0, &start);
  EXPECT_EQ(last->tag, 100'000);
}

}  // namespace
