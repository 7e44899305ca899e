/*
 * Runs the one-variable Newton solver on small equations given as lambdas. An adapter hands the
 * solver a residual and a derivative for a trial value and reports where the equation is
 * undefined. The tests cover awkward starts, acceptance without a root, and the result variable
 * after a failure.
 */
#include "values/newton_solver.h"

#include <gtest/gtest.h>

#include <functional>

#include "support/current_system.h"

namespace {

class newton : public testing::Test, protected current_system {};

class equation final : public HXL3_nr1_data {
 public:
  using function = std::function<evaluation(double)>;

  explicit equation(function f, double acceptable_tolerance = 0)
      : HXL3_nr1_data(1e-15, acceptable_tolerance), f_(std::move(f)) {}
  bool evaluate(evaluation& result, double t) override {
    result = f_(t);
    // The logarithm or square root of a negative number yields NaN, which is how an equation shows
    // that it is undefined at t.
    return !std::isnan(result.residual);
  }

 private:
  function f_;
};

TEST_F(newton, finds_the_root_of_an_equation) {
  using at = equation::evaluation;
  const struct {
    const char* description;
    equation::function f;
    double start, root;
  } cases[] = {
      {"linear",
       [](double t) {
         return at{t - 3, 1};
       },
       0, 3},
      {"quadratic",
       [](double t) {
         return at{t * t - 4, 2 * t};
       },
       9, 2},
      {"flat at the start",
       [](double t) {
         // The derivative is 0 at the start, so a plain Newton step would divide by zero.
         return at{t * t - 4, 2 * t};
       },
       0, 2},
      {"overshooting",
       [](double t) {
         // From 5 a full step is atan(4) * 17 = 22.5, which lands near -17.5, farther from the
         // root than before.
         return at{std::atan(t - 1), 1 / (1 + (t - 1) * (t - 1))};
       },
       5, 1},
      {"undefined far from the root",
       [](double t) {
         // From 9 a full step is 1.197 * 9 = 10.8, which lands at -1.8, where the logarithm is
         // undefined.
         return at{std::log(t) - 1, 1 / t};
       },
       9, std::exp(1.0)},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.description);
    equation data(c.f);
    double t = c.start;
    EXPECT_TRUE(HXL3_solve_nr1(t, data, c.start));
    // The quadratics have roots at 2 and -2, and either one is accepted.
    EXPECT_NEAR(std::abs(t), c.root, 1e-12);
  }
}

TEST_F(newton, accepts_a_start_within_tolerance_without_a_root) {
  // The residual stays at 1e-9 or above, so there is no root, but at 1e-6 it is about 1.001e-9 and
  // within the lenient 1e-8.
  const auto f = [](double t) { return equation::evaluation{t * t + 1e-9, 2 * t}; };
  equation strict(f), lenient(f, 1e-8);
  double t = 0;
  EXPECT_FALSE(HXL3_solve_nr1(t, strict, 1e-6));
  EXPECT_TRUE(HXL3_solve_nr1(t, lenient, 1e-6));
  EXPECT_EQ(t, 1e-6);
}

TEST_F(newton, keeps_the_result_where_the_start_is_undefined) {
  equation data([](double t) { return equation::evaluation{std::sqrt(t), 1}; });
  double t = 7;
  EXPECT_FALSE(HXL3_solve_nr1(t, data, -1));
  EXPECT_EQ(t, 7);
}

}  // namespace
