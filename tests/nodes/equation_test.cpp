/*
 * Checks equations between variables at two levels. The fixture builds an equation straight into a
 * graph: variable() makes an application object and its node, linear() or residual() stores the
 * equation, and equation() links the two by one coefficient node per term. The tests then ask that
 * node for solutions, derivatives and whether it is satisfied. The later tests go through the
 * application instead: they build a model, evaluate it and read the resulting geometry, with
 * equations that tie distances, radii and angles together.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <deque>
#include <tuple>

#include "application/application.h"
#include "application/model.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "support/graph.h"

namespace {

// The application's objects must outlive the graph, which reports erased nodes in its destructor.
struct told_objects {
  // A deque, because the nodes keep pointers to these elements: emplace_back leaves them where
  // they are, whereas a growing vector would move them.
  std::deque<in_memory::variable> variables;
  std::deque<in_memory::equation> told_equations;
};

// Equations and free variables without a dimension system.
class equations : public testing::Test, private told_objects, protected graph {
 protected:
  struct unknown {
    in_memory::variable* told;
    HXL3_variable_g_node* node;
  };

  // Sets told.node as well, which residual() relies on when it reads the current value and
  // equation() when it makes the links.
  unknown variable(double value) {
    in_memory::variable& told = variables.emplace_back();
    told.value = value;
    told.node = new HXL3_variable_g_node(&told, lists.unknown_g_nodes);
    told.node->reset();
    return {&told, told.node};
  }

  HXL3_e_node& linear(const std::vector<in_memory::term>& terms, double constant = 0.0) {
    return equation({.terms = terms, .constant = constant});
  }
  // The function gets its numbers in the order of the given variables, so v[0] belongs to the
  // first one.
  HXL3_e_node& residual(const std::vector<unknown>& of,
                        std::function<double(const std::vector<double>&)> function) {
    // The current value comes from the node and not from the application's variable, so that a
    // test which calls set_value() on a node is seen by the residual at once.
    in_memory::equation made{
        .residual = std::move(function),
        .current_value = [](const in_memory::variable& asked) { return asked.node->value(); }};
    for (const unknown& each : of) made.terms.push_back({.of = each.told});
    return equation(std::move(made));
  }

 private:
  HXL3_e_node& equation(in_memory::equation made) {
    // The equation is stored before anything points to it: the node keeps the address of the
    // stored object, and its links the addresses of the terms inside. The terms must not be added
    // to or moved afterwards.
    in_memory::equation& told = told_equations.emplace_back(std::move(made));
    auto* node = new HXL3_e_node(&told, lists.e_nodes);
    for (in_memory::term& term : told.terms) new HXL3_cf_node(*term.of->node, *node, &term);
    // Comes after the links, so that the node reads the application's data with its terms in
    // place.
    node->update_from_application();
    return *node;
  }
};

TEST_F(equations, can_be_solved_for_each_variable) {
  // Neither equation holds at these values: the linear one gives 4 - 9 + 2.5 + 7 = 4.5, the
  // product 4 * 3 - exp(5), about -136. Each of the three variables can repair either one alone,
  // for example x = -0.25 in the linear equation or z = ln 12 in the product.
  const unknown x = variable(2), y = variable(3), z = variable(5);
  const auto product = [](const std::vector<double>& v) { return v[0] * v[0] * v[1] - std::exp(v[2]); };
  for (HXL3_e_node* equation :
       {&linear({{2, x.told}, {-3, y.told}, {0.5, z.told}}, 7), &residual({x, y, z}, product)})
    for (const unknown& each : {x, y, z}) {
      const double before = each.node->value();
      // Passed in as the current value and overwritten with the solution; value_for() doesn't move
      // the node, so the test sets it itself.
      double solution = before;
      ASSERT_TRUE(equation->value_for(equation->link_to(*each.node), solution));
      each.node->set_value(solution);
      EXPECT_TRUE(equation->is_satisfied());
      // Puts the old value back, so that the next variable starts from the same unsatisfied
      // equation.
      each.node->set_value(before);
      EXPECT_FALSE(equation->is_satisfied());
    }
}

TEST_F(equations, are_solved_with_extreme_derivatives) {
  // The derivative of x² - square is 2x. It vanishes at a start of 0, and at 1e-9 a plain Newton
  // step for 4 would be about 2e9 long. The other cases have roots far from the start, a large
  // root close to it, or a very small one, about 0.0014.
  const struct {
    double square, start;
  } cases[] = {{4, 0}, {4, 1e-9}, {1e12, 3}, {1e12, 1e6 + 1}, {3e15, 0}, {2e-6, 0}};
  for (const auto& [square, start] : cases) {
    const unknown x = variable(start);
    HXL3_e_node& equation =
        residual({x}, [square = square](const std::vector<double>& v) { return v[0] * v[0] - square; });
    double solution = start;
    EXPECT_TRUE(equation.value_for(equation.links().front(), solution)) << square << " from " << start;
    // Either root will do, hence the absolute value. The error is relative, because the roots
    // range from about 1e-3 to 5e7.
    EXPECT_NEAR(std::abs(solution) / std::sqrt(square), 1, 1e-6);
    // Trial values during the search must not remain in the node.
    EXPECT_EQ(x.node->value(), start);
  }
}

TEST_F(equations, cannot_be_solved_for_variables_without_influence) {
  const unknown x = variable(2), y = variable(3);
  double solution = 0.0;
  // With x = 2 the rest adds up to 9, so y would have to go to about -9e13 to balance it. A
  // coefficient that small counts as no influence.
  HXL3_e_node& linear_one = linear({{1, x.told}, {1e-13, y.told}}, 7);
  EXPECT_FALSE(linear_one.value_for(linear_one.link_to(*y.node), solution));
  // x² + 1 is at least 1 and so has no root in x, while y is a term of the equation that the
  // function never reads.
  HXL3_e_node& curved = residual({x, y}, [](const std::vector<double>& v) { return v[0] * v[0] + 1; });
  EXPECT_FALSE(curved.value_for(curved.link_to(*x.node), solution));
  EXPECT_FALSE(curved.value_for(curved.link_to(*y.node), solution));
}

TEST_F(equations, have_numerical_derivatives_if_the_application_has_none) {
  const unknown x = variable(2), y = variable(0.5);
  HXL3_e_node& equation =
      residual({x, y}, [](const std::vector<double>& v) { return v[0] * v[0] * v[1] + std::sin(v[1]); });
  // Taken before the further links are made, so that these two are the ones with terms of the
  // application. The silent ones have no term to ask.
  const std::vector<HXL3_cf_node*> told = equation.links();
  const std::vector<HXL3_cf_node*> silent = {new HXL3_cf_node(*x.node, equation, nullptr),
                                             new HXL3_cf_node(*y.node, equation, nullptr)};
  for (const std::vector<HXL3_cf_node*>& links : {told, silent}) {
    double value = 0.0;
    ASSERT_TRUE(equation.derivative(*links[0], value));
    // By hand, the derivative by x is 2xy = 2 * 2 * 0.5 = 2, and that by y is x² + cos y = 4 + cos
    // 0.5.
    EXPECT_NEAR(value, 2, 1e-4);
    ASSERT_TRUE(equation.derivative(*links[1], value));
    EXPECT_NEAR(value, 4 + std::cos(0.5), 1e-4);
  }
  // Finding a derivative by differences needs shifted values, but the nodes must have their own
  // back afterwards.
  EXPECT_DOUBLE_EQ(x.node->value(), 2);
  EXPECT_DOUBLE_EQ(y.node->value(), 0.5);
}

TEST_F(equations, have_a_derivative_at_the_end_of_their_domain) {
  for (const double end : {1.0, -1.0}) {
    const unknown x = variable(end);
    // Beyond 1 and -1 the function gives NAN, so at either end a difference can be taken only
    // towards the inside. The result is still 2x, that is 2 or -2.
    HXL3_e_node& equation =
        residual({x}, [](const std::vector<double>& v) { return std::abs(v[0]) <= 1 ? v[0] * v[0] : NAN; });
    double value = 0.0;
    ASSERT_TRUE(equation.derivative(*new HXL3_cf_node(*x.node, equation, nullptr), value));
    EXPECT_NEAR(value, 2 * end, 1e-4);
    // Here the residual itself is NAN: there is no derivative to be had, and the equation must not
    // pass as satisfied.
    x.node->set_value(3);
    EXPECT_FALSE(equation.derivative(*equation.links().back(), value));
    EXPECT_FALSE(equation.is_satisfied());
  }
}

TEST_F(equations, of_angles_are_satisfied_within_rounding_errors) {
  // A variable that stands for the value of an angle dimension between two lines, with no
  // application object behind it. That is how the equation can tell it from a free variable.
  const auto angle = [this](double value) {
    auto* variable =
        new HXL3_variable_g_node(nullptr, lists.unknown_g_nodes, &dimension(HXL3_ANGLE, line(), line()));
    variable->set_value(value);
    return unknown{nullptr, variable};
  };
  // States a - b = 0. The links get their coefficients directly instead of through terms of the
  // application.
  const auto agree = [this](const unknown& a, const unknown& b) {
    HXL3_e_node& equation = linear({});
    new HXL3_cf_node(*a.node, equation, 1.0);
    new HXL3_cf_node(*b.node, equation, -1.0);
    return equation.is_satisfied();
  };
  // The same difference of 5e-9 is accepted between two free variables or an angle and a free one,
  // but not between two angles near 1. For angles of 1e6 it is accepted again, as doubles are much
  // coarser there.
  EXPECT_TRUE(agree(variable(1), variable(1 + 5e-9)));
  EXPECT_FALSE(agree(angle(1), angle(1 + 5e-9)));
  EXPECT_TRUE(agree(angle(1), variable(1 + 5e-9)));
  EXPECT_TRUE(agree(angle(1e6), angle(1e6 + 5e-9)));
}

TEST_F(equations, lose_the_terms_of_erased_variables) {
  const unknown x = variable(1), y = variable(2), z = variable(3);
  HXL3_e_node& equation = linear({{1, x.told}, {1, y.told}, {1, z.told}});
  y.node->destroy();
  EXPECT_TRUE(y.told->is_erased);

  std::array<HXL3_variable_g_node*, 1> first{};
  std::array<void*, 2> pointers{};
  // The return value is the number of variables left, whatever room the caller offers. At most
  // that many entries are written, and either array may be null.
  EXPECT_EQ(equation.variables(0, nullptr, nullptr), 2);
  EXPECT_EQ(equation.variables(1, first.data(), nullptr), 2);
  EXPECT_EQ(equation.variables(2, nullptr, pointers.data()), 2);
  EXPECT_EQ(first[0], x.node);
  EXPECT_EQ(pointers[1], z.told);

  equation.destroy();
  EXPECT_TRUE(x.node->links.is_empty());
}

// --- Whole models ---

TEST(equation, changes_several_variables_if_one_has_no_solution) {
  application app;
  // Changing b alone can't help, since 36 + b² - 25 is at least 11. The solution has to move a,
  // and the test accepts any point on the circle of radius 5.
  auto *a = app.free_variable(6), *b = app.free_variable(1);
  app.residual({a, b}, [](const std::vector<double>& v) { return v[0] * v[0] + v[1] * v[1] - 25; });
  app.evaluate();
  EXPECT_NEAR(std::hypot(a->value, b->value), 5, 1e-6);
}

TEST(equation, allows_no_negative_length) {
  application app;
  auto *o = app.fixed(app.point({})), *p = app.point({2, 0, 0}), *q = app.point({0, 5, 0});
  // The distances 2 and 5 must add up to 3, so 4 has to go. Taken from the first alone, that would
  // leave -2; a valid share-out is 0 and 3, for example.
  app.linear({{1, app.value_of(app.distance(o, p, 2))}, {1, app.value_of(app.distance(o, q, 5))}}, -3);
  app.evaluate();
  EXPECT_TRUE(app.satisfied());
  EXPECT_NEAR(length(p->at) + length(q->at), 3, 1e-6);

  auto* ball = app.sphere({}, 2);
  // Asks for a radius of -4. The equation must be reported as not solved and leave the ball as it
  // was.
  auto* impossible = app.linear({{1, app.value_of(app.radius(ball, 2))}}, 4);
  app.evaluate();
  EXPECT_NE(app.status(impossible), HXL3_D_SOLVED);
  EXPECT_EQ(ball->radius, 2);
}

// An arm that rotates about a vertical axis, and can slide along it unless it is fixed.
struct crank {
  in_memory::geometry* arm;

  explicit crank(application& app, const vec& at = {}, bool is_held = false)
      : arm(app.line(at, {std::cos(0.3), std::sin(0.3), 0})) {
    auto *axis = app.line(at, {0, 0, 1}), *centre = app.point(at);
    // The arm, its axis and its centre form one rigid body, so what is placed on the axis or the
    // centre carries the arm along.
    app.set({arm, axis, centre});
    app.coincident(axis, app.fixed(app.line(at, {0, 0, 1})));
    if (is_held) app.coincident(centre, app.fixed(app.plane({}, {0, 0, 1})));
  }
  // Lies between -π and π, so it can be compared directly only with targets in that range, as the
  // tests here use.
  double angle() const { return std::atan2(arm->along.y, arm->along.x); }
};

TEST(equation, rotates_a_body) {
  for (const bool is_held : {false, true})
    for (const double angle : {0.35, 1.9}) {
      application app;
      const crank turned(app, {}, is_held);
      auto* now = app.value_of(app.angle(app.fixed(app.line({}, {1, 0, 0})), turned.arm, 0.3));
      // Holds at the start, where the arm stands at 0.3. Only the constant changes afterwards, so
      // the second evaluation has to turn the body by way of the equation.
      auto* given = app.linear({{1, now}}, -0.3);
      app.evaluate();
      given->constant = -angle;
      app.evaluate();
      EXPECT_NEAR(turned.angle(), angle, 1e-9);
    }
}

TEST(equation, couples_two_gears) {
  application app;
  auto* ground = app.fixed(app.line({}, {1, 0, 0}));
  const crank driven(app), follower(app, {5, 0, 0});
  auto *of_driven = app.value_of(app.angle(ground, driven.arm, 0.3)),
       *of_follower = app.value_of(app.angle(ground, follower.arm, 0.3));
  // Reads as follower = 0.15 + 0.5 * driven, which is true at the start: 0.15 + 0.15 = 0.3. A
  // driven angle of 0.4 then asks for 0.35, and 1.2 for 0.75.
  app.linear({{1, of_follower}, {-0.5, of_driven}}, -0.15);
  // A second angle on the same pair of lines: this one prescribes the value, while the first
  // supplies the variable in the equation.
  auto* drive = app.angle(ground, driven.arm, 0.3);
  for (const double angle : {0.4, 0.8, 1.2}) {
    drive->value = angle;
    app.evaluate();
    EXPECT_NEAR(driven.angle(), angle, 1e-9);
    EXPECT_NEAR(follower.angle(), 0.15 + 0.5 * angle, 1e-9);
  }
}

// Initially, both angles are 0, which is equivalent to 2π.
TEST(equation, couples_two_gears_over_several_revolutions) {
  const vec y{0, 1, 0}, z{0, 0, 1};
  for (const double ratio : {2.0, -0.5}) {
    application app;
    auto* ground = app.fixed(app.plane({}, y));
    const auto gear = [&](const vec& at) {
      auto *axis = app.line(at, z), *tooth = app.plane(at, y), *body = app.set({axis, tooth}),
           *bearing = app.fixed(app.line(at, z));
      app.coincident(axis, bearing);
      // Measured about the fixed bearing, which gives the angle a sense of rotation.
      return std::tuple(body, tooth, app.value_of(app.angle(ground, tooth, 0)->about(bearing)));
    };
    const auto [driver, mark, turn] = gear({});
    const auto [follower, tooth, angle] = gear({5, 0, 0});
    app.linear({{ratio, turn}, {-1, angle}});
    app.evaluate();
    EXPECT_NEAR(dot(mark->along, y), 1, 1e-9);
    for (int i = 1; i <= 9; ++i) {
      // Nine steps of 0.9 make 8.1, more than one revolution of 2π. If the driver's angle fell
      // back by 2π on the way, a ratio of -0.5 would put the follower off by π, half a turn.
      app.drag({driver}, motion::rotation({}, z, 0.9));
      app.evaluate();
      EXPECT_LT(length(tooth->along - motion::rotation({}, z, 0.9 * i * ratio).turn(y)), 1e-8) << i;
    }
  }
}

}  // namespace
