/*
 * Checks that a rigid set takes a member over from another set, lets its members go when it is
 * destroyed, and counts its freedoms by what they do to its members.
 */
#include "nodes/set_g_node.h"

#include <gtest/gtest.h>

#include "foundation/undoable.h"
#include "support/application_graph.h"

namespace {

class rigid_sets : public testing::Test, protected application_graph {
 protected:
  static HXL3_g_node& fixed(HXL3_g_node& node) {
    node.is_itself_fixed = true;
    return node;
  }

  HXL3_g_node &a = point(), &b = point({1, 0, 0}), &c = point({0, 1, 0});
};

TEST_F(rigid_sets, exchange_members) {
  HXL3_set_g_node &one = rigid_set({&a, &b}), &other = rigid_set({&c});
  EXPECT_FALSE(one.add_member(a));
  EXPECT_TRUE(other.add_member(b));
  EXPECT_EQ(b.rigid_set(), &other);
  EXPECT_FALSE(one.remove_member(b));

  other.destroy();
  EXPECT_FALSE(b.set_entry || c.set_entry);
}

TEST_F(rigid_sets, count_only_freedoms_that_move_their_members) {
  HXL3_set_g_node& set = rigid_set();
  EXPECT_EQ(set.dof_count(), 0);
  set.add_member(a);
  // Turning about a lone point doesn't move it, so just the three translations count. A second
  // point leaves 6 - 1 = 5.
  EXPECT_EQ(set.dof_count(), 3);
  set.add_member(b);
  EXPECT_EQ(set.dof_count(), 5);  // without the rotation about the line through both points
}

}  // namespace
