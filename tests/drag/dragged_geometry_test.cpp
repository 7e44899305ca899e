/*
 * Flips a free point for a drag and back: while dragged it has no free dof, and restoring returns
 * both its level and its freedoms.
 */
#include "drag/dragged_geometry.h"

#include <gtest/gtest.h>

#include "support/graph.h"

namespace {

class dragged_geometry : public testing::Test, protected graph {};

TEST_F(dragged_geometry, is_held_for_the_time_of_a_drag) {
  HXL3_g_node& node = point();
  const int freedoms = node.freedoms;
  HXL3_flip_for_drag(node);
  EXPECT_EQ(node.raw_level, HXL3_level::dragged);
  EXPECT_EQ(node.free_dof(), 0);
  HXL3_restore_after_drag(node);
  EXPECT_EQ(node.raw_level, HXL3_level::free);
  EXPECT_EQ(node.freedoms, freedoms);
}

}  // namespace
