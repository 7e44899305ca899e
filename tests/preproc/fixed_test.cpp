// What the passes make of fixed geometry.

#include <gtest/gtest.h>

#include <algorithm>
#include <numbers>

#include "foundation/mark.h"
#include "preproc/prepared_application.h"
#include "support/graph.h"

namespace {

class fixed_geometry : public testing::Test, protected graph {
 protected:
  static HXL3_g_node& fixed(HXL3_g_node& node) {
    node.raw_level = HXL3_level::fixed;
    return node;
  }

  // The types of the constraints between two nodes.
  static std::string between(const HXL3_g_node& a, const HXL3_g_node& b) {
    // Each type is written as a space and its number, in the order of a's half nodes, so the
    // expected strings depend on that order too.
    std::string types;
    for (const HXL3_h_node& half : HXL3_open_h_nodes(a))
      if (half.partner()->owner() == &b) types += " " + std::to_string(half.d_node().dimension_type());
    return types;
  }

  // Call it after the test has added its nodes and constraints, since the components are numbered
  // from the graph as it stands.
  HXL3_preproc& prepared() {
    driver.initialise_graph();
    preproc.number_components();
    return preproc;
  }

  const HXL3_dir_3d x = HXL3_dir_3d::x_axis(), y = HXL3_dir_3d::y_axis(), z = HXL3_dir_3d::z_axis(),
                    slanted = unit(HXL3_vec_3d(1, 0, 2));
  HXL3_preproc preproc{driver.node_lists};
};

TEST_F(fixed_geometry, is_related_where_free_geometry_could_tell) {
  struct row {
    const char* what;
    HXL3_g_node &a, &b;
    std::string relations;
  };
  // The second row expects nothing although (1, 2, 3) lies on z = 3, while coaxial lines get two
  // constraints even when drawn in opposite senses.
  for (const row& c : std::vector<row>{
           {"points in one place", point({1, 2, 3}), point({1, 2, 3}), " 2"},
           {"a point on a plane", point({1, 2, 3}), plane({{0, 0, 3}, z}), ""},
           {"coaxial lines", line({{1, 0, 0}, z}), line({{1, 0, 5}, -z}), " 4 2"},
           {"parallel planes", plane({{0, 0, 3}, z}), plane({{0, 0, 5}, z}), " 4"},
           {"a line across a plane", line({{1, 0, 0}, x}), plane({{0, 0, 3}, z}), " 5"},
           {"a line at an angle", line({{1, 0, 0}, slanted}), plane({{0, 0, 3}, z}), " 1"},
       }) {
    SCOPED_TRACE(c.what);
    // This point has a distance to both nodes, which links them through free geometry. Where it is
    // drawn, neither distance holds.
    HXL3_g_node& free = point({7, 7, 7});
    dimension(HXL3_DISTANCE, fixed(c.a), free, 1);
    dimension(HXL3_DISTANCE, free, fixed(c.b), 1);
    prepared().imply_between_fixed();
    preproc.add_fixed_angles();
    EXPECT_EQ(between(c.a, c.b), c.relations);
  }
}

// The hook lies on the wall, but each has a free point of its own, so no free geometry links the
// two.
TEST_F(fixed_geometry, stays_unrelated_when_nothing_stands_between) {
  HXL3_g_node &wall = fixed(plane({{0, 0, 3}, z})), &hook = fixed(point({1, 2, 3}));
  dimension(HXL3_DISTANCE, wall, point(), 1);
  dimension(HXL3_DISTANCE, hook, point(), 1);
  prepared().imply_between_fixed();
  EXPECT_EQ(between(wall, hook), "");
}

TEST_F(fixed_geometry, needs_no_constraints_that_hold) {
  // The points (0, 0, 0) and (3, 4, 0) are 5 apart, so 5 holds and 6 fails. The distance to the
  // free end measures 5 as well, but must stay open, since that point may still move.
  HXL3_g_node &a = fixed(point()), &b = fixed(point({3, 4, 0}));
  HXL3_d_node &holds = dimension(HXL3_DISTANCE, a, b, 5), &fails = dimension(HXL3_DISTANCE, a, b, 6);
  HXL3_d_node& free_end = dimension(HXL3_DISTANCE, a, point({0, 5, 0}), 5);
  HXL3_d_node& angle = dimension(HXL3_ANGLE, fixed(line({{}, x})),
                                 fixed(line({{}, unit(HXL3_vec_3d(1, 1, 0))})), std::numbers::pi / 4);
  prepared().tidy_parallel();
  const HXL3_mark mark;
  // The distance that holds is detached already in this first pass. The checks after the second
  // pass show what becomes of the rest.
  preproc.process_fixed_constraints(mark, false);
  EXPECT_TRUE(holds.ends_not_open());
  preproc.process_fixed_constraints(mark, true);
  EXPECT_FALSE(fails.ends_not_open());
  EXPECT_FALSE(free_end.ends_not_open());
  EXPECT_TRUE(angle.is_set_aside());
  EXPECT_TRUE(holds.is_unmarked());
}

// A point that constraints put where three fixed lines cross.
class held_point : public testing::Test, protected prepared_application {
 protected:
  // The point starts at (1, 1, 1), off all three lines, which cross at the origin. Its initialiser
  // has run before this body uses it.
  held_point() {
    for (const vec& along : {vec{1, 0, 0}, vec{0, 1, 0}, vec{0, 0, 1}})
      on_lines.push_back(app.coincident(held, app.fixed(app.line({}, along))));
  }

  in_memory::geometry* held = app.point({1, 1, 1});
  std::vector<in_memory::dimension*> on_lines;
};

TEST_F(held_point, counts_as_fixed_where_other_geometry_meets_it) {
  auto *corner = app.fixed(app.point({})), *between = app.point({5, 0, 0});
  app.distance(held, between, 5);
  app.distance(corner, between, 5);
  HXL3_preproc& preproc = prepare();
  classify();
  EXPECT_FALSE(HXL3_g_node::same_centre(*app.node(held), *app.node(corner)));
  // Lying on all three lines leaves the held point just the origin, where the corner is, so from
  // here on both count as one centre. Its coordinates stay as they were.
  preproc.constrain_effective_fixed();
  EXPECT_TRUE(HXL3_g_node::same_centre(*app.node(held), *app.node(corner)));
  EXPECT_TRUE(coincident(app.node(held)->geometry->position(), {1, 1, 1})) << "it isn't placed yet";
}

}  // namespace
