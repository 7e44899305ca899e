#include <gtest/gtest.h>

#include <functional>

#include "numeric/equation_system.h"
#include "numeric/rows/dimension_row.h"
#include "support/graph.h"

// Every row, against differences: its derivatives say how the residuals change when anything that it touches
// moves. The cases are in no special position.

namespace {

struct row_case {
  const char* description;
  std::function<void(graph&, HXL3_equation_system&)> add_row;
};

// Of each equation, after a step in one column and back.
std::vector<double> residuals_after(HXL3_equation_system& system, int column, double step) {
  std::vector<double> columns(system.column_count());
  columns[column] = step;
  system.take_step(columns.data());
  EXPECT_TRUE(system.evaluate());
  std::vector<double> residuals;
  for (const auto& equation : system.equations()) residuals.push_back(equation.residual);
  columns[column] = -step;
  system.take_step(columns.data());
  return residuals;
}

double derivative_in(const HXL3_equation_system::equation& equation, int column) {
  double sum = 0.0;
  for (std::size_t i = 0; i < equation.columns.size(); ++i)
    if (equation.columns[i] == column) sum += equation.derivatives[i];
  return sum;
}

void expect_derivatives(HXL3_equation_system& system) {
  constexpr double step = 1e-5;
  for (int column = 0; column < system.column_count(); ++column) {
    const std::vector<double> ahead = residuals_after(system, column, step);
    const std::vector<double> behind = residuals_after(system, column, -step);
    ASSERT_TRUE(system.evaluate());
    for (std::size_t i = 0; i < ahead.size(); ++i)
      EXPECT_NEAR(derivative_in(system.equations()[i], column), (ahead[i] - behind[i]) / (2 * step), 1e-7)
          << "equation " << i << ", column " << column;
  }
}

const row_case cases[] = {
    {"the distance of two points",
     [](graph& g, HXL3_equation_system& system) {
       HXL3_g_node &a = g.point({1, 2, 3}), &b = g.point({4, 4, 5});
       for (HXL3_g_node* node : {&a, &b}) system.add_unknown(*node);
       system.number_columns();
       system.add_row<HXL3_dimension_row>(g.dimension(HXL3_DISTANCE, a, b, 7));
     }},
    {"the distance of a point and a member of a rigid set",
     [](graph& g, HXL3_equation_system& system) {
       HXL3_g_node &a = g.point({1, 2, 3}), &b = g.point({4, 4, 5});
       HXL3_set_g_node& set = g.rigid_set({&b});
       for (HXL3_g_node* node : {&a, static_cast<HXL3_g_node*>(&set)}) system.add_unknown(*node);
       system.number_columns();
       system.add_row<HXL3_dimension_row>(g.dimension(HXL3_DISTANCE, a, b, 7));
     }},
};

TEST(matrix_row, knows_its_derivatives) {
  for (const row_case& each : cases) {
    SCOPED_TRACE(each.description);
    graph g;
    HXL3_equation_system system(10.0);
    each.add_row(g, system);
    expect_derivatives(system);
  }
}

}  // namespace
