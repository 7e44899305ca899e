/*
 * Active nodes stand at the front of a list and make up its live_count; retired ones go behind
 * them and aren't counted.
 */
#include "nodes/ap_node.h"

#include <gtest/gtest.h>

namespace {

TEST(ap_node, retires_to_the_back_and_is_counted_no_more) {
  HXL3_node_list here, there;
  auto *a = new HXL3_ap_node(here), *b = new HXL3_ap_node(here);
  a->retire();
  b->retire();
  b->retire();
  EXPECT_EQ(here.live_count, 0);
  a->activate();
  EXPECT_EQ(here.first(), a);
  EXPECT_EQ(here.live_count, 1);

  auto* c = new HXL3_ap_node(there);
  // b is still retired, so c stays first and the count stays 1.
  b->move_to(there);
  EXPECT_EQ(there.first(), c);
  EXPECT_EQ(there.live_count, 1);
  a->move_to(there);
  EXPECT_EQ(there.first(), a);
  EXPECT_EQ(here.live_count, 0);
  EXPECT_EQ(there.live_count, 2);

  there.destroy_nodes();
  EXPECT_EQ(there.live_count, 0);
}

}  // namespace
