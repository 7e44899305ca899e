/*
 * Asks a node whether its distances to two others are consistent, which depends on how those two
 * are held to each other. The answer is 1 if they agree, 0 if they contradict, and -1 as long as
 * nothing ties the other ends together.
 */
#include <gtest/gtest.h>

#include "foundation/undoable.h"
#include "support/graph.h"

namespace {

class constraint_pairs : public testing::Test, protected graph {
 protected:
  int agree(HXL3_d_node& one, HXL3_d_node& other) {
    return held.dimension_pair_consistent(one.h_node_1(), other.h_node_1());
  }

  HXL3_g_node &held = point(), &a = point({1, 0, 0}), &b = point({0, 1, 0});
  HXL3_d_node &to_a = dimension(HXL3_DISTANCE, held, a, 1), &to_b = dimension(HXL3_DISTANCE, held, b, 1);
};

TEST_F(constraint_pairs, agree_when_their_other_ends_are_held_together) {
  EXPECT_EQ(agree(to_a, to_b), -1);
  HXL3_d_node& between = dimension(HXL3_DISTANCE, a, b, 1);
  EXPECT_EQ(agree(to_a, to_b), 1);
  // The distance goes first, so that the set alone holds a and b together.
  between.destroy();
  rigid_set({&a, &b});
  EXPECT_EQ(agree(to_a, to_b), 1);
}

TEST_F(constraint_pairs, contradict_when_their_other_ends_move_against_each_other) {
  a.defined_before = b.defined_before = true;
  const auto move_in_trial = [](HXL3_g_node& node, const HXL3_vec_3d& by) {
    const HXL3_phase_scope trial(2);
    node.geometry->set_transform(HXL3_transform_3d::translation_by(by));
  };
  EXPECT_EQ(agree(to_a, to_b), 1);
  move_in_trial(a, {0, 0, 1});
  // With a alone moved, the other ends are no longer as far apart as before: the root of 3 instead
  // of the root of 2. The same move of b restores it.
  EXPECT_EQ(agree(to_a, to_b), 0);
  move_in_trial(b, {0, 0, 1});
  EXPECT_EQ(agree(to_a, to_b), 1);
}

}  // namespace
