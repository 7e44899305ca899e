// What the passes do for rigid sets.

#include <gtest/gtest.h>

#include "nodes/set_g_node.h"
#include "preproc/prepared_application.h"

namespace {

class rigid_sets : public testing::Test, protected prepared_application {
 protected:
  const HXL3_set_g_node& set_of(in_memory::geometry* set) { return *app.node(set)->as_set_g_node(); }
};

// The point called held lies on both lines, so it is fixed to the body, while slides can still run
// along one of them. The count of 3 is thus the two lines and a copy of held.
TEST_F(rigid_sets, take_in_what_their_members_hold) {
  auto *across = app.line({}, {1, 0, 0}), *up = app.line({}, {0, 0, 1}), *body = app.set({across, up});
  auto *held = app.point({}), *slides = app.point({});
  app.coincident(held, across);
  app.coincident(held, up);
  app.coincident(slides, up);
  prepare().replicate_into_sets();
  EXPECT_EQ(set_of(body).member_list.count(), 3);
  // The copy is expected at the head of the member list, and it keeps an open concentric
  // constraint to the point that it stands for.
  const HXL3_g_node& copy = set_of(body).member_list.first()->member;
  EXPECT_TRUE(copy.find_open_d_node_to(*app.node(held), HXL3_CONCENTRIC));
}

TEST_F(rigid_sets, set_aside_members_that_nothing_holds) {
  auto *used = app.point({}), *idle = app.point({1, 0, 0});
  app.set({used, idle});
  // This distance leads out of the set and gives used a purpose; idle has no constraint at all.
  app.distance(used, app.point({0, 2, 0}), 2);
  HXL3_preproc& preproc = prepare();
  preproc.set_aside_idle_members();
  EXPECT_EQ(preproc.idle_members.count(), 1);
  EXPECT_EQ(app.node(idle)->list(), &preproc.idle_members);
  preproc.idle_members.move_all_to(preproc.node_lists.unknown_g_nodes);
}

}  // namespace
