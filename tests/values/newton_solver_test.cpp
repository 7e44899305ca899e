#include "values/newton_solver.h"

#include <gtest/gtest.h>

#include <functional>

#include "support/current_system.h"

namespace {

class newton : public testing::Test, protected current_system {};

// f with its derivative, on a range.
class equation final : public HXL3_nr1_data {
 public:
  using function = std::function<evaluation(double)>;

  explicit equation(function f, HXL3_nr_status* status = nullptr) : HXL3_nr1_data(status), f_(std::move(f)) {}
  equation(function f, const HXL3_parameter_range& range, HXL3_nr_status* status = nullptr)
      : equation(std::move(f), status) {
    unknown = range;
  }

  bool evaluate(evaluation& result, double t) override {
    result = f_(t);
    return !std::isnan(result.residual);
  }

 private:
  function f_;
};

TEST_F(newton, finds_the_root_of_one_equation) {
  const struct {
    const char* description;
    equation::function f;
    double start, root;
  } cases[] = {
      {"linear",
       [](double t) {
         return equation::evaluation{t - 3, 1};
       },
       0, 3},
      {"quadratic",
       [](double t) {
         return equation::evaluation{t * t - 4, 2 * t};
       },
       9, 2},
      {"flat at the start",
       [](double t) {
         return equation::evaluation{t * t - 4, 2 * t};
       },
       0, 2},
      {"overshooting",
       [](double t) {
         return equation::evaluation{std::atan(t - 1), 1 / (1 + (t - 1) * (t - 1))};
       },
       5, 1},
      {"undefined far from the root",
       [](double t) {
         return equation::evaluation{std::log(t) - 1, 1 / t};
       },
       9, std::exp(1.0)},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.description);
    HXL3_nr_status status;
    equation data(c.f, {-10, 10, false}, &status);
    double t = c.start;
    EXPECT_TRUE(HXL3_solve_nr1(t, data, c.start));
    EXPECT_NEAR(std::abs(t), c.root, 1e-12);
  }
}

TEST_F(newton, stops_at_the_bound_that_the_root_lies_behind) {
  HXL3_nr_status status;
  status.accept_bound = true;
  equation data([](double t) { return equation::evaluation{t - 3, 1}; }, {0, 2, false}, &status);
  double t = -1;
  EXPECT_FALSE(HXL3_solve_nr1(t, data, 1));
  EXPECT_EQ(status.code, HXL3_nr_code::upper_bound);
  EXPECT_TRUE(data.has_flagged_status());
  EXPECT_EQ(t, 2);
}

TEST_F(newton, lets_a_periodic_parameter_leave_its_range) {
  equation data([](double t) { return equation::evaluation{t - 3, 1}; }, {0, 2, true});
  double t = 0;
  EXPECT_TRUE(HXL3_solve_nr1(t, data, 1));
  EXPECT_NEAR(t, 3, 1e-12);
}

TEST_F(newton, accepts_a_good_start_when_there_is_no_root) {
  HXL3_nr_status status;
  equation data([](double t) { return equation::evaluation{t * t + 1e-9, 2 * t}; }, &status);
  double t = 0;
  EXPECT_FALSE(HXL3_solve_nr1(t, data, 1e-6));
  data.acceptable_tolerance = 1e-8;
  EXPECT_TRUE(HXL3_solve_nr1(t, data, 1e-6));
  EXPECT_EQ(status.code, HXL3_nr_code::start_accepted);
  EXPECT_EQ(t, 1e-6);
}

TEST_F(newton, reports_a_start_that_cannot_be_evaluated) {
  HXL3_nr_status status;
  equation data([](double t) { return equation::evaluation{std::sqrt(t), 1}; }, &status);
  double t = 7;
  EXPECT_FALSE(HXL3_solve_nr1(t, data, -1));
  EXPECT_EQ(status.code, HXL3_nr_code::not_evaluated);
  EXPECT_EQ(t, 7);
}

// A root behind a gap, at which every step is cut short.
class equation_with_a_gap final : public HXL3_nr1_data {
 public:
  equation_with_a_gap() : HXL3_nr1_data(nullptr) {}
  bool evaluate(evaluation& result, double t) override {
    result = {t - 3, 1};
    return std::abs(t - 1) > 1e-6;
  }
  double step_scale(double t, double step) const override { return t < 1 ? (1 - t) / step : 2; }
};

TEST_F(newton, does_not_stop_where_it_cannot_evaluate) {
  equation_with_a_gap data;
  double t = 0;
  EXPECT_FALSE(HXL3_solve_nr1(t, data, 0));
}

// Three times as steep above t = 1 as below, where its root lies.
class kinked_equation final : public HXL3_nr1_data {
 public:
  kinked_equation() : HXL3_nr1_data(nullptr) {}
  bool evaluate(evaluation& result, double t) override {
    const double slope = t > 1 || (t == 1 && unknown.side == HXL3_DS_UPPER) ? 3 : 1;
    result = {0.5 + slope * (t - 1), slope};
    return true;
  }
  double step_scale(double t, double step) const override {
    return t == 1 && step < 0 && unknown.side == HXL3_DS_UPPER ? 0 : 2;
  }
};

TEST_F(newton, leaves_a_kink_on_its_far_side) {
  kinked_equation data;
  double t = 0;
  EXPECT_TRUE(HXL3_solve_nr1(t, data, 1));
  EXPECT_NEAR(t, 0.5, 1e-12);
}

// A ring of equations: x[k]² + x[k + 1] = k + 2, solved by counting up from 1.
template <int N>
class ring final : public HXL3_nr_system_data<N> {
 public:
  using typename HXL3_nr_system_data<N>::evaluation;
  using typename HXL3_nr_system_data<N>::vector;

  ring() : HXL3_nr_system_data<N>(nullptr) { this->root_tolerance = 1e-13; }
  bool evaluate(evaluation& result, const vector& x) override {
    result = {};
    for (int k = 0; k < N; ++k) {
      const int next = (k + 1) % N;
      result.residual[k] = x[k] * x[k] + x[next] - ((k + 1) * (k + 1) + next + 1);
      result.jacobian[k][k] += 2 * x[k];
      result.jacobian[k][next] += 1;
    }
    return true;
  }
};

template <int N, typename Solve>
void expect_to_count(Solve solve) {
  ring<N> data;
  typename ring<N>::vector start, x;
  start.fill(2.5);
  EXPECT_TRUE(solve(x, data, start));
  for (int k = 0; k < N; ++k) EXPECT_NEAR(x[k], k + 1, 1e-10);

  // The last unknown can't get to its place.
  data.unknowns[N - 1].upper = N - 0.5;
  EXPECT_FALSE(solve(x, data, start));
  EXPECT_LE(x[N - 1], N - 0.5);
}

TEST_F(newton, solves_systems_of_two_to_four_equations) {
  expect_to_count<2>(HXL3_solve_nr2);
  expect_to_count<3>(HXL3_solve_nr3);
  expect_to_count<4>(HXL3_solve_nr4);
}

}  // namespace
