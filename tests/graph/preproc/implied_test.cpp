// What constraints say about directions and centres.

#include <gtest/gtest.h>

#include "graph/preproc/preproc.h"
#include "support/graph.h"

namespace {

class implied_constraints : public testing::Test, protected graph {
 protected:
  HXL3_g_node& cylinder() { return node(std::make_unique<HXL3_internal_cylinder>(HXL3_cyl_3d())); }
  HXL3_g_node& sphere() { return node(std::make_unique<HXL3_internal_sphere>(HXL3_sph_3d())); }

  HXL3_preproc preproc{driver.node_lists};
};

// The implied types speak of directions, and the direction of a plane is its normal. A line in a
// plane is therefore perpendicular to it, and a circle in a plane, told by its axis, is parallel
// to it.
TEST_F(implied_constraints, are_made_once) {
  struct row {
    const char* what;
    std::int32_t type;
    HXL3_g_node &a, &b;
    std::vector<std::int32_t> implied;
  };
  for (const row& c : std::vector<row>{
           {"the distance of two planes", HXL3_DISTANCE, plane(), plane(), {HXL3_PARALLEL}},
           {"the distance of a line and a plane", HXL3_DISTANCE, line(), plane(), {HXL3_PERPENDICULAR}},
           {"a line in a plane", HXL3_COINCIDENT, line(), plane(), {HXL3_PERPENDICULAR}},
           {"a circle in a plane", HXL3_COINCIDENT, circle(), plane(), {HXL3_PARALLEL}},
           {"a circle on a sphere", HXL3_COINCIDENT, circle(), sphere(), {HXL3_CONCENTRIC}},
           {"a cylinder in a sphere", HXL3_COINCIDENT, sphere(), cylinder(), {}},
           {"points at a distance", HXL3_DISTANCE, point(), point(), {}},
           {"coaxial lines, of which the classes take care", HXL3_CONCENTRIC, line(), line(), {}},
       }) {
    SCOPED_TRACE(c.what);
    // Each row has two nodes of its own, so at first this is the only constraint on a. The value 1
    // is passed for each type, also for those that ask for no distance.
    HXL3_d_node& source = dimension(c.type, c.a, c.b, 1);
    driver.evaluation.initialise_graph();
    preproc.number_components();
    preproc.add_implied_except_same_centre();
    // The second run must find what the first has made. Otherwise the first row would end with two
    // parallels instead of one.
    preproc.add_implied_except_same_centre();
    std::vector<std::int32_t> found;
    // This goes through all halves on the node, not just the open ones, so a constraint is counted
    // whatever its state. The source is left out by its address.
    for (const HXL3_h_node& half : c.a.h_nodes)
      if (&half.d_node() != &source) found.push_back(half.d_node().dimension_type());
    EXPECT_EQ(found, c.implied);
  }
}

}  // namespace
