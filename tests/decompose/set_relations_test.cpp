/*
 * Checks how a rigid set sorts the geometry of its members into classes of relations and tells
 * these by constraints. The fixture's set has two equal points, two upright lines and two planes.
 * build_internal_relations() has to come first: both the constraints and the lookup of made-up
 * geometry rest on the classes that it builds.
 */
#include <gtest/gtest.h>

#include <map>

#include "decompose/find_in_set.h"
#include "support/graph.h"

namespace {

class relations_in_sets : public testing::Test, protected graph {
 protected:
  // Answers how many constraints of each type were made. Only those in d_nodes are counted, not
  // the extra ones.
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
  // Few constraints suffice, not one for each pair: the two edges and the normal of the floor are
  // three like directions, which two parallels tie together.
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

TEST_F(relations_in_sets, take_in_geometry_that_is_made_up) {
  set.build_internal_relations();
  const auto direction_of = [&](const HXL3_dir_3d& along) {
    auto& made =
        *new HXL3_g_node(std::make_unique<HXL3_internal_line>(HXL3_ray_3d{{}, along}), &set.direction_list);
    set.add_internal_node_relations(made);
    return made.local_parallel_class();
  };
  // Opposite directions share a class: the edge runs along +z.
  EXPECT_EQ(direction_of({0, 0, -1}), edge.local_parallel_class());
  // No member has the direction y, so this makes a new class, which is then found by -y as well.
  const HXL3_parallel_class* depth = direction_of({0, 1, 0});
  EXPECT_TRUE(depth->is_perpendicular_to(*edge.local_parallel_class()));
  EXPECT_EQ(HXL3_find_parallel_member(set, {0, -1, 0}), depth->representative());
}

}  // namespace
