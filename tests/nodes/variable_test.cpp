#include <gtest/gtest.h>

#include <numbers>

#include "application/application.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "support/graph.h"

namespace {

// A dimension that measures what the test says.
class measured : public HXL3_d_node {
 public:
  measured(std::int32_t type, graph& g)
      : HXL3_d_node(HXL3_int_dim_tv(type), g.line(), g.line(), g.lists.d_nodes) {}

  bool measure(double& value, const HXL3_geometry*, const HXL3_geometry*, bool, double, HXL3_help_point*,
               HXL3_help_point*) const override {
    value = present;
    return true;
  }

  double present = 0.0;
};

TEST(variables, keep_an_angle_within_half_a_turn) {
  constexpr double pi = std::numbers::pi;
  struct step {
    double before, measured, after;
  };
  for (const step& s : {step{0.1, 0.3 + 2 * pi, 0.3},
                        {0, pi, pi},
                        {0, 3.5 * pi, -0.5 * pi},
                        {20, 1, 1 + 6 * pi},
                        {1, 2, 2}}) {
    graph g;
    auto* angle = new measured(HXL3_ANGLE, g);
    angle->present = s.before;
    auto* variable = new HXL3_variable_g_node(nullptr, g.lists.unknown_g_nodes, angle);
    variable->reset();
    variable->solve_state = HXL3_solve_state::solved;
    angle->present = s.measured;
    EXPECT_TRUE(variable->compute_position(false));
    EXPECT_NEAR(variable->value(), s.after, 1e-12);
    EXPECT_NEAR(angle->dimension_data()->value(), s.after, 1e-12);
  }
}

TEST(variables, ask_for_lengths_without_a_sign) {
  graph g;
  auto* distance = new measured(HXL3_DISTANCE, g);
  auto* variable = new HXL3_variable_g_node(nullptr, g.lists.unknown_g_nodes, distance);
  variable->set_value(-4);
  EXPECT_EQ(variable->value(), -4);
  EXPECT_EQ(distance->dimension_data()->value(), 4);
  distance->destroy();
  EXPECT_TRUE(g.lists.unknown_g_nodes.first()->as_variable_g_node() == nullptr);
}

// x + y = 5 and y + z = 7 are taken out of the graph from their loose ends, and then placed the other way
// round.
TEST(variables, are_placed_one_after_the_other) {
  std::array<in_memory::variable, 3> told;
  in_memory::equation without_constant;
  graph g;
  std::array<HXL3_variable_g_node*, 3> unknown;
  for (int i = 0; i < 3; ++i) {
    unknown[i] = new HXL3_variable_g_node(&told[i], g.lists.unresolved_g_nodes);
    unknown[i]->reset();
  }
  std::array<HXL3_e_node*, 2> equations;
  for (int i = 0; i < 2; ++i) {
    equations[i] = new HXL3_e_node(&without_constant, g.lists.e_nodes, i == 0 ? -5 : -7);
    for (HXL3_variable_g_node* each : {unknown[i], unknown[i + 1]})
      new HXL3_cf_node(*each, *equations[i], 1.0);
    equations[i]->reset();
  }
  EXPECT_EQ(unknown[1]->mark_resolved(false), HXL3_resolvability::not_now);

  g.lists.unknown_g_nodes.destroy_nodes();
  unknown[0]->take_into(g.lists.unknown_g_nodes);
  while (HXL3_basic_g_node* next = g.lists.unknown_g_nodes.first()) {
    ASSERT_EQ(next->mark_resolved(false), HXL3_resolvability::after_others);
    next->try_resolve(g.lists.resolved_g_nodes, g.lists.unknown_g_nodes, g.lists.d_nodes);
  }
  EXPECT_EQ(g.lists.resolved_g_nodes.count(), 3);
  for (HXL3_basic_g_node& node : g.lists.resolved_g_nodes) EXPECT_TRUE(node.compute_position(false));
  for (const HXL3_e_node* equation : equations) EXPECT_TRUE(equation->is_satisfied());
}

TEST(variables, tell_the_application_and_take_it_back) {
  in_memory::variable told{.value = 2};
  graph g;
  auto* variable = new HXL3_variable_g_node(&told, g.lists.unknown_g_nodes);
  variable->reset();
  variable->start_step();
  variable->set_value(5);
  variable->output_to_application();
  EXPECT_EQ(told.value, 5);
  for (const double expected : {2, 5, 2}) {
    variable->undo_to_initial();
    variable->output_to_application();
    EXPECT_EQ(told.value, expected);
  }
}

// Nothing asks for another radius, however often the model is evaluated.
TEST(variables, leave_a_radius_that_nothing_decides) {
  application app;
  auto* ball = app.sphere({1, 0, 0}, 1.5);
  auto* radius = app.value_of(app.radius(ball, 1.5));
  for (int i = 0; i < 3; ++i) {
    app.evaluate();
    EXPECT_EQ(ball->radius, 1.5);
    EXPECT_EQ(app.status(radius), HXL3_G_UNDER_DEFINED);
  }
}

}  // namespace
