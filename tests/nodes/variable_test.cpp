/*
 * Checks variable nodes: how a value set on one reaches the dimension that it belongs to, how
 * values are undone and reported to the application, and that a radius which nothing determines
 * isn't changed by evaluating. The first two tests work on bare nodes in a graph, the last one
 * goes through the application.
 */
#include <gtest/gtest.h>

#include "application/application.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "support/graph.h"

namespace {

// A dimension whose measured value the test sets.
class measured : public HXL3_d_node {
 public:
  measured(std::int32_t type, graph& g)
      : HXL3_d_node(HXL3_int_dim_tv(type), g.line(), g.line(), g.lists.d_nodes) {}

  bool measure(double& value) const override {
    value = present;
    return true;
  }

  double present = 0.0;
};

TEST(variables, require_the_absolute_value_of_a_length) {
  graph g;
  auto* distance = new measured(HXL3_DISTANCE, g);
  auto* variable = new HXL3_variable_g_node(nullptr, g.lists.unknown_g_nodes, distance);
  // The variable keeps its sign, while the distance gets the absolute value: -4 there becomes 4
  // here.
  variable->set_value(-4);
  EXPECT_EQ(variable->value(), -4);
  EXPECT_EQ(distance->dimension_data()->value(), 4);
  // The variable goes with its dimension, so what the list begins with afterwards is no variable.
  distance->destroy();
  EXPECT_TRUE(g.lists.unknown_g_nodes.first()->as_variable_g_node() == nullptr);
}

TEST(variables, report_their_values_and_undo_them) {
  in_memory::variable told{.value = 2};
  graph g;
  auto* variable = new HXL3_variable_g_node(&told, g.lists.unknown_g_nodes);
  variable->reset();
  variable->start_step();
  variable->set_value(5);
  variable->output_to_application();
  EXPECT_EQ(told.value, 5);
  // Undoing swaps the value of the step with the one before it. Called again it brings the 5 back,
  // and a third time the 2.
  for (const double expected : {2, 5, 2}) {
    variable->undo_to_initial();
    variable->output_to_application();
    EXPECT_EQ(told.value, expected);
  }
}

// The radius stays the same in repeated evaluations.
TEST(variables, leave_an_undetermined_radius_unchanged) {
  application app;
  auto* ball = app.sphere({1, 0, 0}, 1.5);
  auto* radius = app.value_of(app.radius(ball, 1.5));
  for (int i = 0; i < 3; ++i) {
    app.evaluate();
    EXPECT_EQ(ball->radius, 1.5);
    // The radius is reported as under-defined in each round, although its value stays.
    EXPECT_EQ(app.status(radius), HXL3_G_UNDER_DEFINED);
  }
}

}  // namespace
