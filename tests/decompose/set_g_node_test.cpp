/*
 * Tests the bookkeeping of rigid sets directly on the nodes of a graph, without whole evaluations.
 * The fixture draws three points, from which the tests build sets; then they change membership,
 * levels or placements and read back counts, states and lists. Sets, members and dimensions refer
 * to one another, so the checks look at more than one side of a change. A new dimension shows in
 * the members to place only after reset(), and a second placement is judged by
 * settle_definition().
 */
#include "decompose/set_g_node.h"

#include <gtest/gtest.h>

#include "foundation/undoable.h"
#include "nodes/minimum_d_node.h"
#include "support/application_graph.h"

namespace {

class rigid_sets : public testing::Test, protected application_graph {
 protected:
  static int count(const HXL3_set_g_node& set) {
    int members = 0;
    for ([[maybe_unused]] const HXL3_g_node& member : HXL3_members_to_place(set)) ++members;
    return members;
  }
  static HXL3_g_node& fixed(HXL3_g_node& node) {
    node.raw_level = HXL3_level::fixed;
    return node;
  }

  HXL3_g_node &a = point(), &b = point({1, 0, 0}), &c = point({0, 1, 0});
};

TEST_F(rigid_sets, take_members_from_one_another) {
  HXL3_set_g_node &one = rigid_set({&a, &b}), &other = rigid_set({&c});
  EXPECT_FALSE(one.add_member(a));
  // This takes b out of the first set without a call to remove_member(), which therefore has
  // nothing to remove below.
  EXPECT_TRUE(other.add_member(b));
  EXPECT_EQ(b.rigid_set(), &other);
  EXPECT_FALSE(one.remove_member(b));

  // Destroying a set only sets its members free.
  other.destroy();
  EXPECT_FALSE(b.is_in_rigid_set() || c.is_in_rigid_set());
}

// Until the next evaluation, the set still has it in its relation classes.
TEST_F(rigid_sets, let_geometry_go_at_once) {
  HXL3_g_node& member = of_application(app.point({}), HXL3_g_node_type::point);
  HXL3_set_g_node& set = rigid_set({&member});
  new HXL3_identity_node(*new HXL3_identity_class(set.local_relations.identity), member);
  EXPECT_TRUE(set.remove_member(member));
  EXPECT_FALSE(member.is_in_rigid_set() || member.is_set_representative());
}

TEST_F(rigid_sets, know_the_minimum_distances_of_their_members) {
  HXL3_set_g_node &one = rigid_set(), &other = rigid_set();
  auto& gap = *new HXL3_minimum_d_node(HXL3_int_dim_tv(HXL3_DISTANCE), a, c, lists.minimum_d_nodes);
  gap.to_minimum_lists();
  const auto known = [&] { return std::pair(one.dimension_list.count(), other.dimension_list.count()); };
  one.add_member(a);
  EXPECT_EQ(known(), std::pair(1, 0));
  other.add_member(c);
  EXPECT_EQ(known(), std::pair(1, 1));
  // Now both ends of the gap are in one set. It must list the gap once, not twice, and the other
  // set no longer.
  one.add_member(c);
  EXPECT_EQ(known(), std::pair(1, 0));
  one.remove_member(c);
  EXPECT_EQ(known(), std::pair(1, 0));

  // The entry changes sets without add_member() or remove_member(). The gap was listed for a while
  // it was in the first set, and after the removal neither list may keep it.
  a.set_entry->move_to_set(other);  // as one set is merged into another
  other.remove_member(a);
  EXPECT_EQ(known(), std::pair(0, 0));
  one.add_member(a);
  gap.destroy();
  EXPECT_EQ(known(), std::pair(0, 0));
}

// Members that nothing constrains follow the others, and needn't be looked at.
TEST_F(rigid_sets, are_placed_by_their_active_members) {
  HXL3_set_g_node& set = rigid_set({&a, &b, &c});
  dimension(HXL3_DISTANCE, b, point());
  EXPECT_EQ(count(set), 3);
  // Only b has a dimension, so just one of the three members is left to look at.
  set.reset();
  EXPECT_EQ(count(set), 1);
  EXPECT_TRUE(b.set_record_active() && a.set_record_idle() && c.set_record_idle());
  EXPECT_FALSE(set.is_known(false));

  fixed(a);
  // A fixed member counts even without a dimension: a and b make two. One fixed point still lets
  // the set turn, so nothing goes onto the work stack.
  set.reset();
  EXPECT_EQ(count(set), 2);
  EXPECT_TRUE(set.is_known(true));
  EXPECT_TRUE(driver.work_stack.is_empty());
  a.solve_state = HXL3_solve_state::solved;
  EXPECT_FALSE(set.is_known(true));

  fixed(b);
  fixed(c);
  set.reset();
  EXPECT_EQ(driver.work_stack.count(), 1);  // three fixed points leave it no freedom
}

TEST_F(rigid_sets, are_well_defined_when_two_placements_agree) {
  struct row {
    HXL3_transform_3d other_placement;
    HXL3_solve_state state;
    HXL3_g_node_status turns;
  };
  // Equal placements make the set well-defined. A shift and a turn both leave it under-defined,
  // and only the turn sets under_status.
  for (const row& expected :
       {row{{}, HXL3_solve_state::well_defined, HXL3_G_UNKNOWN},
        row{HXL3_transform_3d::translation_by({1, 0, 0}), HXL3_solve_state::under_defined, HXL3_G_UNKNOWN},
        row{HXL3_transform_3d::rotation_about({}, HXL3_dir_3d(0, 0, 1), 1, 0),
            HXL3_solve_state::under_defined, HXL3_G_WELL_DEFINED}}) {
    HXL3_set_g_node& set = rigid_set({&a});
    {
      // The second placement is made in phase 2, and the scope has to end before the two are
      // compared.
      const HXL3_phase_scope other(2);
      set.geometry->set_transform(expected.other_placement);
    }
    set.settle_definition();
    EXPECT_EQ(set.solve_state, expected.state);
    EXPECT_EQ(set.under_status.current, expected.turns);
  }
}

TEST_F(rigid_sets, make_their_own_geometry_anew_in_every_evaluation) {
  driver.set_p3_mode(true);
  for (HXL3_set_g_node* set : {&rigid_set(), driver.p3_set}) {
    auto& inside = *new HXL3_g_node(std::make_unique<HXL3_internal_line>(), &set->direction_list);
    new HXL3_identity_node(*new HXL3_identity_class(set->local_relations.identity), inside);
    EXPECT_EQ(inside.rigid_set(), set);
    EXPECT_TRUE(inside.is_in_rigid_set() && inside.is_set_representative());
  }
  // The set itself stays, but what was made inside it must be gone, from its list as well as from
  // its relation classes.
  driver.reset(true);
  EXPECT_TRUE(driver.p3_set->direction_list.is_empty());
  EXPECT_TRUE(driver.p3_set->local_relations.identity.classes.is_empty());
}

}  // namespace
