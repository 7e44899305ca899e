// What the passes do for rigid sets.

#include <gtest/gtest.h>

#include "graph/preproc/prepared_application.h"

namespace {

class rigid_sets : public testing::Test, protected prepared_application {};

TEST_F(rigid_sets, set_aside_members_that_nothing_holds) {
  auto *used = app.point({}), *idle = app.point({1, 0, 0});
  app.set({used, idle});
  app.distance(used, app.point({0, 2, 0}), 2);
  HXL3_preproc& preproc = prepare();
  preproc.set_aside_idle_members();
  EXPECT_EQ(preproc.idle_members.count(), 1);
  EXPECT_EQ(app.node(idle)->list(), &preproc.idle_members);
  preproc.idle_members.move_all_to(preproc.node_lists.unknown_g_nodes);
}

}  // namespace
