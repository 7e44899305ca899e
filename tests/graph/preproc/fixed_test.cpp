// What the passes make of fixed geometry.

#include <gtest/gtest.h>

#include "graph/preproc/preproc.h"
#include "support/graph.h"

namespace {

class fixed_geometry : public testing::Test, protected graph {
 protected:
  // Returns the node it was given, so that a node can be made, fixed and used in one expression.
  static HXL3_g_node& fixed(HXL3_g_node& node) {
    node.raw_level = HXL3_level::fixed;
    return node;
  }

  // The types of the constraints between two nodes.
  static std::string between(const HXL3_g_node& a, const HXL3_g_node& b) {
    // Each type is written with a space before it, in the order of the halves on a. Two
    // constraints read " 4 2", and an empty text means that there is none.
    std::string types;
    for (const HXL3_h_node& half : HXL3_open_h_nodes(a))
      if (half.partner()->owner() == &b) types += " " + std::to_string(half.d_node().dimension_type());
    return types;
  }

  HXL3_preproc& prepared() {
    // Tests call this after their constraints are in, since the components are numbered from what
    // is connected by then.
    driver.evaluation.initialise_graph();
    preproc.number_components();
    return preproc;
  }

  const HXL3_dir_3d x = HXL3_dir_3d::x_axis(), y = HXL3_dir_3d::y_axis(), z = HXL3_dir_3d::z_axis();
  HXL3_preproc preproc{driver.node_lists};
};

TEST_F(fixed_geometry, is_related_where_free_geometry_could_tell) {
  struct row {
    const char* what;
    HXL3_g_node &a, &b;
    std::string relations;
  };
  for (const row& c : std::vector<row>{
           {"points in one place", point({1, 2, 3}), point({1, 2, 3}), " 2"},
           {"a point on a plane", point({1, 2, 3}), plane({{0, 0, 3}, z}), ""},
           {"coaxial lines", line({{1, 0, 0}, z}), line({{1, 0, 5}, -z}), " 4 2"},
           {"parallel planes", plane({{0, 0, 3}, z}), plane({{0, 0, 5}, z}), " 4"},
           {"a line across a plane", line({{1, 0, 0}, x}), plane({{0, 0, 3}, z}), " 5"},
       }) {
    SCOPED_TRACE(c.what);
    // The free point links the two fixed nodes by a distance to each. This is the difference from
    // the test below, where each fixed node has a free point of its own and no path leads from one
    // to the other.
    HXL3_g_node& free = point({7, 7, 7});
    dimension(HXL3_DISTANCE, fixed(c.a), free, 1);
    dimension(HXL3_DISTANCE, free, fixed(c.b), 1);
    prepared().imply_between_fixed();
    // The lines count as coaxial although their directions are opposite, z and -z. The planes lie
    // 2 apart and get the parallel alone.
    EXPECT_EQ(between(c.a, c.b), c.relations);
  }
}

TEST_F(fixed_geometry, stays_unrelated_when_nothing_stands_between) {
  HXL3_g_node &wall = fixed(plane({{0, 0, 3}, z})), &hook = fixed(point({1, 2, 3}));
  dimension(HXL3_DISTANCE, wall, point(), 1);
  dimension(HXL3_DISTANCE, hook, point(), 1);
  prepared().imply_between_fixed();
  EXPECT_EQ(between(wall, hook), "");
}

}  // namespace
