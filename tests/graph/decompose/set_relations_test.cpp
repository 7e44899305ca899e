#include <gtest/gtest.h>

#include <map>

#include "search/find_in_set.h"
#include "support/graph.h"

namespace {

class relations_in_sets : public testing::Test, protected graph {
 protected:
  std::map<std::int32_t, int> make_constraints() {
    set.build_internal_relations();
    set.add_internal_constraints(lists.d_nodes, lists.extra_d_nodes);
    std::map<std::int32_t, int> made;
    for (const HXL3_d_node& d : lists.d_nodes) ++made[d.dimension_type()];
    return made;
  }

  HXL3_g_node &corner = point(), &same_corner = point(), &edge = line({{}, {0, 0, 1}}),
              &far_edge = line({{2, 1, 0}, {0, 0, -1}}), &floor = plane({{0, 0, 0}, {0, 0, 1}}),
              &wall = plane({{1, 0, 0}, {1, 0, 0}});
  HXL3_set_g_node& set = rigid_set({&corner, &same_corner, &edge, &far_edge, &floor, &wall});
};

TEST_F(relations_in_sets, are_told_by_constraints) {
  const std::map<std::int32_t, int> expected = {
      {HXL3_CONCENTRIC, 1},     // the corners
      {HXL3_COINCIDENT, 2},     // the corner lies on the edge and the floor
      {HXL3_PARALLEL, 2},       // what stands upright
      {HXL3_PERPENDICULAR, 1},  // the wall to that
  };
  EXPECT_EQ(make_constraints(), expected);
}

TEST_F(relations_in_sets, need_no_constraints_while_the_set_is_fixed) {
  set.raw_level = HXL3_level::fixed;
  EXPECT_TRUE(make_constraints().empty());
}

// The set has upright directions, and one that the wall faces. The third one of that frame is made up.
TEST_F(relations_in_sets, tell_further_directions) {
  set.build_internal_relations();
  set.build_internal_geometry();
  const HXL3_g_node* depth = HXL3_find_parallel_member(set, {0, -1, 0});
  ASSERT_TRUE(depth && depth->is_set_representative());
  const HXL3_parallel_class &own = *depth->local_parallel_class(), &upright = *edge.local_parallel_class();
  EXPECT_TRUE(own.is_perpendicular_to(upright));

  depth->geometry->relations().parallel_class = 1;  // that nothing outside has
  set.prune_internal_geometry();
  EXPECT_EQ(set.direction_list.count(), 1);
  upright.representative()->geometry->relations().parallel_class = 2;
  set.prune_internal_geometry();
  EXPECT_TRUE(set.direction_list.is_empty());
}

}  // namespace
