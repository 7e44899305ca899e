/*
 * Freedoms are counted in two ways: summed over the unknown geometry, with a set as one body, and
 * for the model moved as a whole. Both are taken again after each step that adds or fixes
 * something.
 */
#include "nodes/dof_counter.h"

#include <gtest/gtest.h>

#include "nodes/quantities/variable_g_node.h"
#include "support/application_graph.h"

namespace {

class freedoms : public testing::Test, protected application_graph {
 protected:
  HXL3_g_node& point(const vec& at) { return of_application(app.point(at), HXL3_g_node_type::point); }
  HXL3_g_node& upright(const vec& at) {
    return of_application(app.line(at, {0, 0, 1}), HXL3_g_node_type::line);
  }

  int of_geometry() { return HXL3_freedoms_of(lists.unknown_g_nodes); }
  int as_one_body() { return HXL3_count_rigid_freedoms(lists); }
};

TEST_F(freedoms, of_a_rigid_set_are_those_of_one_body) {
  HXL3_g_node &a = point({1, 0, 0}), &b = point({2, 0, 0});
  auto& set = *new HXL3_set_g_node(app.set({}), lists.unknown_g_nodes);
  set.add_member(a);
  set.add_member(b);
  EXPECT_EQ(of_geometry(), 6);
  a.toggle_fixed();
  // With one of its points held, the body can still turn about it: 3 rotations.
  EXPECT_EQ(of_geometry(), 3);
  set.toggle_fixed();
  EXPECT_EQ(of_geometry(), 0);
}

// Fixed geometry removes some of them. Motions that map all geometry onto itself don't count.
TEST_F(freedoms, of_the_whole_model_are_its_rigid_motions) {
  HXL3_g_node& corner = point({1, 0, 0});
  // Of 6 rigid motions, the 3 rotations about the point leave it where it is.
  EXPECT_EQ(as_one_body(), 3);
  upright({0, 0, 0});
  // Turning about the line or sliding along it now moves the corner, so all 6 count.
  EXPECT_EQ(as_one_body(), 6);
  corner.toggle_fixed();
  EXPECT_EQ(as_one_body(), 3);
  upright({1, 0, 0}).toggle_fixed();
  // The fixed line passes through the fixed corner, which leaves the rotation about that line.
  EXPECT_EQ(as_one_body(), 1);
  point({5, 0, 0}).toggle_fixed();
  EXPECT_EQ(as_one_body(), 0);
}

}  // namespace
