#include <gtest/gtest.h>

#include "application/application.h"
#include "nodes/dimensions/make_d_node.h"
#include "support/graph.h"

namespace {

// --- Status ---

TEST(constraint_status, is_told_as_finely_as_the_application_asks) {
  const struct {
    HXL3_d_node_status found, by_option[3];
  } cases[] = {
      {HXL3_D_BETWEEN_FIXED, {HXL3_D_NOT_CHANGED, HXL3_D_NOT_CHANGED, HXL3_D_BETWEEN_FIXED}},
      {HXL3_D_BETWEEN_SET_MEMBERS, {HXL3_D_NOT_CHANGED, HXL3_D_NOT_CHANGED, HXL3_D_BETWEEN_SET_MEMBERS}},
      {HXL3_D_NOT_CONSISTENT_DIMENSIONS,
       {HXL3_D_NOT_CONSISTENT, HXL3_D_NOT_CONSISTENT_DIMENSIONS, HXL3_D_NOT_CONSISTENT_DIMENSIONS}},
      {HXL3_D_NOT_SOLVED, {HXL3_D_NOT_CHANGED, HXL3_D_NOT_CHANGED, HXL3_D_NOT_SOLVED}},
      {HXL3_D_SOLVED, {HXL3_D_SOLVED, HXL3_D_SOLVED, HXL3_D_SOLVED}},
  };
  const graph g;
  for (const auto& [found, by_option] : cases)
    for (int option = 0; option < 3; ++option) {
      HXL3_current_globals().op_status_option = static_cast<HXL3_option>(option);
      EXPECT_EQ(HXL3_as_asked(found), by_option[option]) << found << " with option " << option;
    }
}

// --- Out of the graph, and back ---

TEST(dimension_state, only_changes_that_are_not_quiet_are_counted) {
  graph g;
  HXL3_d_node& d = g.dimension(HXL3_DISTANCE, g.point(), g.point());
  d.reset();
  g.driver.node_lists.change_count = 0;

  d.set_aside();
  d.set_aside();
  EXPECT_TRUE(d.is_set_aside());
  EXPECT_EQ(g.driver.node_lists.change_count, 1);

  d.restore_set_aside();
  d.set_quiet();
  EXPECT_TRUE(d.make_pending());
  EXPECT_FALSE(d.make_pending());
  EXPECT_EQ(g.driver.node_lists.change_count, 1);

  d.mark_used_and_solved();
  d.reset_ends_state();
  EXPECT_EQ(d.h_node_1().state(), HXL3_h_state::open);
  EXPECT_FALSE(d.is_solved());
}

TEST(dimension_state, ends_can_move_to_other_geometry_and_return) {
  graph g;
  HXL3_g_node &a = g.point(), &b = g.point(), &copy = g.point();
  HXL3_d_node& d = g.dimension(HXL3_DISTANCE, a, b);
  d.h_node_1().move_to_g_node(copy);
  EXPECT_EQ(d.g_node_1(), &copy);
  EXPECT_EQ(d.given_g_node_1(), &a);
  EXPECT_EQ(d.other_end(&b), &copy);
  d.restore_ends();
  EXPECT_EQ(d.g_node_1(), &a);
}

TEST(dimension_state, is_out_of_the_graph_while_its_ends_are_fixed) {
  graph g;
  HXL3_g_node &a = g.point(), &b = g.point();
  HXL3_d_node& d = g.dimension(HXL3_DISTANCE, a, b);
  a.raw_level = b.raw_level = HXL3_level::fixed;
  d.update_internal_status();
  EXPECT_TRUE(d.between_known);
  EXPECT_TRUE(d.is_set_aside());
  EXPECT_EQ(d.reported.current, HXL3_D_BETWEEN_FIXED);

  b.raw_level = HXL3_level::free;
  d.update_internal_status();
  EXPECT_FALSE(d.is_set_aside());
  EXPECT_EQ(d.reported.current, HXL3_D_UNKNOWN);
}

struct dof_case {
  std::int32_t type;
  int freedoms, of_direction, of_position;
};

TEST(dimension_state, removes_freedoms_of_direction_or_position) {
  graph g;
  const dof_case cases[] = {{HXL3_ANGLE, 1, 1, 0},
                            {HXL3_PARALLEL, 2, 2, 0},
                            {HXL3_PERPENDICULAR, 1, 1, 0},
                            {HXL3_COINCIDENT, 2, 0, 2},
                            {HXL3_DISTANCE, 1, 0, 1}};
  for (const dof_case& c : cases) {
    const HXL3_d_node& d = g.dimension(c.type, g.line(), g.line());
    EXPECT_EQ(d.dof(), c.freedoms) << c.type;
    EXPECT_EQ(d.direction_dof(), c.of_direction) << c.type;
    EXPECT_EQ(d.position_dof(), c.of_position) << c.type;
  }
}

// --- The manager's own dimensions ---

TEST(make_d_node, joins_the_components_of_its_ends) {
  struct {
    int a, b, a_after, b_after;
  } const cases[] = {{0, 7, 7, 7}, {7, 0, 7, 7}, {5, 7, 5, 7}};
  for (const auto& c : cases) {
    graph g;
    HXL3_g_node &a = g.point(), &b = g.point();
    a.set_component_number(c.a);
    b.set_component_number(c.b);
    HXL3_make_d_node(a, b, HXL3_CONCENTRIC, g.lists.d_nodes);
    EXPECT_EQ(a.component_number(), c.a_after);
    EXPECT_EQ(b.component_number(), c.b_after);
  }
}

TEST(make_d_node, tells_the_sense_in_which_geometries_now_lie) {
  graph g;
  HXL3_g_node& up = g.line();
  HXL3_g_node& down = g.line({{1, 0, 0}, {0, 0, -1}});
  HXL3_g_node& plane = g.plane();
  EXPECT_EQ(HXL3_current_alignment(up, down, HXL3_PARALLEL), HXL3_ALIGNMENT_ANTI_ALIGN);
  EXPECT_EQ(HXL3_current_alignment(up, up, HXL3_COINCIDENT), HXL3_ALIGNMENT_ALIGN);
  EXPECT_EQ(HXL3_current_alignment(plane, up, HXL3_DISTANCE), HXL3_ALIGNMENT_NOT_SPECIFIED);
}

TEST(make_d_node, says_how_geometries_touch) {
  graph g;
  const HXL3_ray_3d z_axis;
  const auto ball = [&g](double x, double radius) -> HXL3_g_node& {
    return g.node(std::make_unique<HXL3_internal_sphere>(HXL3_sph_3d{{x, 0, 0}, radius}));
  };
  struct {
    const char* what;
    HXL3_g_node &a, &b;
    int type;  // -1 for none
  } const cases[] = {
      {"a point in a plane", g.point({3, 4, 0}), g.plane(), HXL3_COINCIDENT},
      {"a point off a plane", g.point({3, 4, 1}), g.plane(), -1},
      {"circles about one axis", g.circle({z_axis, 1}), g.circle({z_axis, 2}), HXL3_CONCENTRIC},
      {"balls side by side", ball(0, 1), ball(3, 2), HXL3_TANGENT},
  };
  for (const auto& c : cases) {
    HXL3_typed_list<HXL3_d_node> made;
    EXPECT_EQ(HXL3_imply_contact(c.a, c.b, made), c.type >= 0) << c.what;
    EXPECT_EQ(made.first() ? made.first()->dimension_type() : -1, c.type) << c.what;
    made.destroy_nodes();
  }
}

TEST(make_d_node, needs_two_directions_to_be_perpendicular) {
  graph g;
  HXL3_g_node &post = g.line(), &beam = g.line({{}, HXL3_dir_3d::x_axis()});
  EXPECT_TRUE(HXL3_imply_perpendicular(post, beam, g.lists.d_nodes));
  EXPECT_FALSE(HXL3_imply_perpendicular(g.point(), beam, g.lists.d_nodes));
}

}  // namespace
