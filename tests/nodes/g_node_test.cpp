#include "nodes/g_node.h"

#include <gtest/gtest.h>

#include "nodes/dimensions/symmetric_d_node.h"
#include "nodes/geometry_node_kinds.h"
#include "nodes/quantities/r_node.h"
#include "nodes/relation_classes.h"
#include "nodes/split_g_node.h"
#include "support/application_graph.h"

namespace {

int count(const HXL3_node_list& nodes) { return nodes.count(); }

class geometry_nodes : public testing::Test, protected application_graph {
 protected:
  template <typename Class>
  void classify(HXL3_g_node& node, HXL3_relation_registry<Class>& registry) {
    new HXL3_relation_node<Class>(*new Class(registry), node);
  }
  HXL3_relation_registries& relations() { return *HXL3_current_globals().relations; }
};

TEST_F(geometry_nodes, end_with_all_that_hangs_on_them) {
  HXL3_g_node &hub = circle(), &other = circle(), &mirror = plane();
  for (int i = 0; i < 4; ++i) dimension(HXL3_CONCENTRIC, hub, other);
  hub.h_nodes.first()->set_aside();
  hub.h_nodes.first()->set_used();
  new HXL3_r_node(hub, lists.r_nodes, nullptr);
  classify(hub, relations().identity);
  new HXL3_angular_g_node(hub, lists.unknown_g_nodes);
  new HXL3_radial_g_node(hub, lists.unknown_g_nodes);
  new HXL3_alias_g_node(*hub.radial_copy, lists.unknown_g_nodes);
  EXPECT_EQ(count(lists.unknown_g_nodes), 6);

  hub.destroy();
  EXPECT_EQ(count(lists.unknown_g_nodes), 2);
  EXPECT_TRUE(lists.d_nodes.is_empty() && lists.r_nodes.is_empty() && other.h_nodes.is_empty());
  EXPECT_EQ(other.h_count, 0);

  new HXL3_symmetric_d_node(HXL3_int_dim_tv(HXL3_SYMMETRIC), other, point(), mirror, lists.d_nodes);
  HXL3_make_split_g_node(mirror, lists.unknown_g_nodes);
  mirror.destroy();
  EXPECT_TRUE(lists.d_nodes.is_empty());
  EXPECT_EQ(count(lists.unknown_g_nodes), 2);
}

TEST_F(geometry_nodes, are_solved_by_a_few_general_kinds) {
  using kind = HXL3_g_node_type;
  const HXL3_g_node& torus = of_application(app.torus({}, {0, 0, 1}, 5, 1), kind::torus);
  const HXL3_g_node& ellipse = of_application(app.ellipse({}, {0, 0, 1}, {1, 0, 0}, 5, 1), kind::ellipse);
  EXPECT_EQ(torus.type, kind::parametric_surface);
  EXPECT_EQ(ellipse.type, kind::parametric_curve);
  EXPECT_NEAR(length(torus.geometry->evaluate_surface(0, 0).point), 6, 1e-12);
  EXPECT_NEAR(length(ellipse.geometry->evaluate(0).point), 5, 1e-12);
}

TEST_F(geometry_nodes, are_fixed_and_freed) {
  HXL3_g_node& node = of_application(app.point({}), HXL3_g_node_type::point);
  node.solve_state = HXL3_solve_state::held;
  EXPECT_EQ(node.free_dof(), 3);
  node.toggle_fixed();
  EXPECT_TRUE(node.is_known());
  EXPECT_EQ(node.free_dof(), 0);
  node.toggle_fixed();
  EXPECT_EQ(node.free_dof(), 3);
  EXPECT_FALSE(node.is_placed());  // until the next evaluation
}

TEST_F(geometry_nodes, are_placed_after_known_ones) {
  HXL3_g_node &known = point(), &free = point();
  known.toggle_fixed();
  EXPECT_EQ(free.compare_resolution_order(known), 1);  // resolved first is placed last
  EXPECT_EQ(known.compare_resolution_order(free), -1);
  EXPECT_EQ(free.compare_resolution_order(point()), 0);
}

// A copy stands for one aspect of its source: which relations do they share?
TEST_F(geometry_nodes, share_relations_with_their_copies) {
  HXL3_g_node& source = circle();
  classify(source, relations().identity);
  classify(source, relations().same_centre);
  classify(source, relations().parallel);
  source.geometry->relations().radius_class = 1;
  const auto& angular = *new HXL3_angular_g_node(source, lists.unknown_g_nodes);
  const auto& radial = *new HXL3_radial_g_node(source, lists.unknown_g_nodes);
  const auto& alias = *new HXL3_alias_g_node(source, lists.unknown_g_nodes);

  struct row {
    const HXL3_g_node& copy;
    bool is_parallel, shares_centre, is_identical, shares_radius;
  };
  for (const row& expected : {row{angular, true, false, false, false}, row{radial, true, true, true, false},
                              row{alias, true, true, false, true}}) {
    EXPECT_EQ(source.is_parallel(expected.copy), expected.is_parallel);
    EXPECT_EQ(HXL3_g_node::same_centre(source, expected.copy), expected.shares_centre);
    EXPECT_EQ(source.is_identical(expected.copy), expected.is_identical);
    EXPECT_EQ(source.same_radius_class(expected.copy), expected.shares_radius);
  }
  EXPECT_FALSE(point().is_parallel(source));
}

TEST_F(geometry_nodes, speak_through_the_node_that_they_copy) {
  HXL3_g_node& source = line();
  auto& copy = *new HXL3_angular_g_node(source, lists.unknown_g_nodes);
  auto& second = *new HXL3_alias_g_node(copy, lists.unknown_g_nodes);
  EXPECT_EQ(second.as_basic_g_node(), &source);
}

TEST_F(geometry_nodes, find_what_constraints_make_identical) {
  HXL3_g_node &a = point(), &b = point(), &c = point();
  dimension(HXL3_COINCIDENT, a, b);
  dimension(HXL3_COINCIDENT, b, c);
  dimension(HXL3_COINCIDENT, c, a);  // round and round
  dimension(HXL3_COINCIDENT, c, plane());
  HXL3_ptr_array<HXL3_g_node> group;
  a.collect_identity_made(group);
  EXPECT_EQ(group.count(), 3);
  EXPECT_TRUE(a.is_unmarked() && b.is_unmarked() && c.is_unmarked());
}

// Not where the graph would fall apart into what can't be solved apart.
TEST_F(geometry_nodes, let_the_graph_be_split_at_some) {
  HXL3_g_node& shape = of_application(app.curve(in_memory::along_x), HXL3_g_node_type::parametric_curve);
  HXL3_g_node& shaping = line();
  dimension(HXL3_DEPENDENCE, shape, shaping);
  EXPECT_TRUE(shaping.split_candidate() && point().split_candidate());
  EXPECT_FALSE(shape.split_candidate() || circle().split_candidate());
}

}  // namespace
