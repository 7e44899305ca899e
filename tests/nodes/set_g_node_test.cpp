#include "nodes/set_g_node.h"

#include <gtest/gtest.h>

#include "foundation/undoable.h"
#include "graph/decompose/rigid_mate.h"
#include "graph/resolve/split_marker_g_node.h"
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
  EXPECT_TRUE(other.add_member(b));
  EXPECT_EQ(b.rigid_set(), &other);
  EXPECT_FALSE(one.remove_member(b));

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

// Members that nothing constrains follow the others, and needn't be looked at.
TEST_F(rigid_sets, are_placed_by_their_active_members) {
  HXL3_set_g_node& set = rigid_set({&a, &b, &c});
  dimension(HXL3_DISTANCE, b, point());
  EXPECT_EQ(count(set), 3);
  set.reset();
  EXPECT_EQ(count(set), 1);
  EXPECT_TRUE(b.set_record_active() && a.set_record_idle() && c.set_record_idle());
  EXPECT_FALSE(set.is_known());

  fixed(a);
  set.reset();
  EXPECT_EQ(count(set), 2);
  EXPECT_TRUE(set.is_known());
  EXPECT_TRUE(driver.node_lists.determined_sets.is_empty());
  a.solve_state = HXL3_solve_state::solved;
  EXPECT_FALSE(set.is_known());

  fixed(b);
  fixed(c);
  set.reset();
  EXPECT_EQ(driver.node_lists.determined_sets.count(), 1);  // three fixed points leave it no freedom
}

TEST_F(rigid_sets, have_the_freedoms_that_move_their_members) {
  HXL3_set_g_node& set = rigid_set();
  EXPECT_EQ(set.dof_count(), 0);
  set.add_member(a);
  EXPECT_EQ(set.dof_count(), 3);
  set.add_member(b);
  EXPECT_EQ(set.dof_count(), 5);  // it may turn about the line through both
}

TEST_F(rigid_sets, take_in_what_is_held_to_them) {
  HXL3_set_g_node &set = rigid_set({&a, &b, &c}), &base = rigid_set();
  std::vector<HXL3_h_node*> ends;
  for (HXL3_g_node* member : {&a, &b, &c}) {
    HXL3_g_node& partner = point(member->geometry->position() + HXL3_vec_3d{0, 0, 5});
    base.add_member(partner);
    EXPECT_FALSE(HXL3_rigid_mate::find(ends));
    ends.push_back(&dimension(HXL3_CONCENTRIC, *member, partner).h_node_1());
  }
  const auto mate = HXL3_rigid_mate::find(ends);
  base.merge_set(set, *mate, *mate->fit());
  EXPECT_TRUE(coincident(a.geometry->position(), {0, 0, 5}));
  EXPECT_EQ(a.rigid_set(), &base);

  base.release_merged_sets();
  EXPECT_EQ(a.rigid_set(), &set);
  EXPECT_EQ(count(set), 3);
}

// Constraints say then where the set is held, and can be solved together with others.
TEST_F(rigid_sets, keep_copies_of_fixed_members) {
  HXL3_g_node& edge = line();
  HXL3_set_g_node& set = rigid_set({&a, &b, &edge});
  dimension(HXL3_DISTANCE, a, b);
  set.split_fixed_members(lists.unknown_g_nodes);
  EXPECT_TRUE(a.children.empty() && edge.children.empty());

  fixed(a);
  fixed(edge);
  set.split_fixed_members(lists.unknown_g_nodes);
  HXL3_g_node &copy = *a.children.front(), &edge_copy = *edge.children.front();
  EXPECT_FALSE(a.is_in_rigid_set() || edge.is_in_rigid_set() || set.is_known());
  EXPECT_TRUE(copy.is_in_rigid_set() && edge_copy.is_in_rigid_set());
  EXPECT_TRUE(a.find_open_d_node_to(copy, HXL3_COINCIDENT));
  EXPECT_TRUE(edge.find_open_d_node_to(edge_copy, HXL3_COINCIDENT));
  EXPECT_TRUE(edge.find_open_d_node_to(edge_copy, HXL3_PARALLEL));
  EXPECT_TRUE(copy.find_open_d_node_to(b, HXL3_DISTANCE));
}

TEST_F(rigid_sets, are_looked_at_again_unless_they_are_settled) {
  HXL3_set_g_node& set = rigid_set({&a, &b});
  b.solve_state = HXL3_solve_state::solved;
  HXL3_g_node_list queue(&driver.node_lists);
  const auto requeued_from = [&](HXL3_g_node_list& list) {
    set.move_to_list(&list);
    return set.requeue(lists.unknown_g_nodes) && set.list() == &lists.unknown_g_nodes;
  };
  EXPECT_TRUE(requeued_from(lists.unresolved_g_nodes));
  EXPECT_TRUE(requeued_from(queue));

  set.requeue_with_relatives(queue);
  EXPECT_EQ(a.list(), &queue);
  EXPECT_EQ(b.list(), &lists.unknown_g_nodes);
  set.solve_state = HXL3_solve_state::solved;
  EXPECT_FALSE(requeued_from(lists.unresolved_g_nodes));
  for (HXL3_g_node* node : {&a, static_cast<HXL3_g_node*>(&set)}) node->move_to_list(&lists.unknown_g_nodes);
}

TEST_F(rigid_sets, make_their_own_geometry_anew_in_every_evaluation) {
  driver.building.set_p3_mode(true);
  for (HXL3_set_g_node* set : {&rigid_set(), driver.p3_set}) {
    auto& inside = *new HXL3_g_node(std::make_unique<HXL3_internal_line>(), &set->direction_list);
    new HXL3_identity_node(*new HXL3_identity_class(set->local_relations.identity), inside);
    EXPECT_EQ(inside.rigid_set(), set);
    EXPECT_TRUE(inside.is_in_rigid_set() && inside.is_set_representative());
  }
  driver.evaluation.reset(true);
  EXPECT_TRUE(driver.p3_set->direction_list.is_empty());
  EXPECT_TRUE(driver.p3_set->local_relations.identity.classes.is_empty());
}

}  // namespace
