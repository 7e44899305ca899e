// What constraints say about directions and centres.

#include <gtest/gtest.h>

#include "graph/preproc/prepared_application.h"
#include "support/graph.h"

namespace {

class implied_constraints : public testing::Test, protected graph {
 protected:
  HXL3_g_node& cylinder() { return node(std::make_unique<HXL3_internal_cylinder>(HXL3_cyl_3d())); }
  HXL3_g_node& sphere() { return node(std::make_unique<HXL3_internal_sphere>(HXL3_sph_3d())); }

  HXL3_preproc preproc{driver.node_lists};
};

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
    HXL3_d_node& source = dimension(c.type, c.a, c.b, 1);
    driver.evaluation.initialise_graph();
    preproc.number_components();
    preproc.add_implied_except_same_centre();
    preproc.add_implied_except_same_centre();
    std::vector<std::int32_t> found;
    for (const HXL3_h_node& half : c.a.h_nodes)
      if (&half.d_node() != &source) found.push_back(half.d_node().dimension_type());
    EXPECT_EQ(found, c.implied);
  }
}

class lines_along_planes : public testing::Test, protected prepared_application {};

TEST_F(lines_along_planes, are_parallel_if_they_can_not_cross_at_their_distance) {
  for (double gap : {0.0, 4.0})
    for (double distance : {0.5, 1.0, 3.0, 5.0, 7.0}) {
      SCOPED_TRACE(distance);
      auto *plane1 = app.plane({}, {0, 0, 1}), *plane2 = gap ? app.plane({0, 0, gap}, {0, 0, 1}) : plane1;
      auto *line1 = app.line({0, 0, 1}, {1, 0, 0}), *line2 = app.line({0, 0, gap + 2}, {0, 1, 0});
      if (gap) app.distance(plane1, plane2, gap);
      app.distance(line1, plane1, 1);
      app.distance(line2, plane2, 2);
      app.distance(line1, line2, distance);
      HXL3_preproc& preproc = prepare();
      classify();
      preproc.l_l_pl_triangles();
      const bool can_cross = distance == 1 || distance == 3 || (gap && (distance == 5 || distance == 7));
      EXPECT_EQ(app.node(line1)->is_parallel(*app.node(line2)), !can_cross);
    }
}

TEST_F(lines_along_planes, are_also_the_axes_of_cylinders_that_lie_on_them) {
  for (const bool is_fixed : {false, true}) {
    auto *floor = app.plane({}, {0, 0, 1}), *edge = app.line({}, {1, 0, 0}),
         *pipe = app.cylinder({0, 15, 2.5}, {1, 0, 0.1}, 2);
    is_fixed ? void(app.fixed(pipe)) : void(app.radius(pipe, 2));
    app.coincident(edge, floor);
    app.tangent(pipe, floor);
    app.distance(pipe, edge, 20);
    HXL3_preproc& preproc = prepare();
    classify();
    preproc.l_l_pl_triangles();
    EXPECT_TRUE(app.node(pipe)->is_parallel(*app.node(edge)));
  }
}

}  // namespace
