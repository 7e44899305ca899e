/*
 * Evaluates an equation between variables and solves it for one of them. Linear equations are
 * summed from coefficients and values; for others the residual comes from the application, and the
 * derivative too where it can give one. Numerical differentiation and the Newton iteration work by
 * setting the variable itself, so guard objects put the old value back when they go out of scope.
 */
#include <algorithm>
#include <cmath>

#include "model/frustum.h"
#include "nodes/quantities/e_node.h"
#include "nodes/quantities/variable_g_node.h"
#include "values/newton_solver.h"

namespace {

double term(const HXL3_cf_node& link) { return link.coefficient() * link.variable().value(); }

// Changes the value of a variable temporarily.
class moved_variable {
 public:
  moved_variable(HXL3_variable_g_node& variable, double step)
      : variable_(variable), before_(variable.value()) {
    // With a step of 0 the object merely remembers the value, which protects it against changes
    // made by others.
    variable_.set_value(before_ + step);
  }
  ~moved_variable() { variable_.set_value(before_); }
  moved_variable(const moved_variable&) = delete;
  moved_variable& operator=(const moved_variable&) = delete;

 private:
  HXL3_variable_g_node& variable_;
  const double before_;
};

// The step for numerical differentiation. Free variables, which are neither lengths nor angles, are treated
// like angles.
double difference_step(const HXL3_variable_g_node& variable) {
  const HXL3_globals& settings = HXL3_current_globals();
  const bool is_length = variable.main_node() && !variable.is_angle();
  // The root of the resolution balances rounding against curvature. With a resolution of 1e-8 the
  // relative step is 1e-4, so a value of 50 is moved by 0.005, and a value below 1 by 1e-4.
  const double relative = std::sqrt(is_length ? settings.linear_resolution : settings.angular_resolution);
  return relative * std::max(1.0, std::abs(variable.value()));
}

// An equation as a function of one of its variables.
class HXL3_solve_1_var final : public HXL3_nr1_data {
 public:
  HXL3_solve_1_var(const HXL3_e_node& equation, HXL3_cf_node& link)
      : HXL3_solve_1_var(equation, link, HXL3_current_globals(),
                         link.variable().main_node() && !link.variable().is_angle()) {}

  bool evaluate(evaluation& result, double x) override {
    // The variable keeps the last x that was tried; whoever runs the solver has to restore it.
    link_.variable().set_value(x);
    return equation_.residual(result.residual) && equation_.derivative(link_, result.derivative);
  }

 private:
  HXL3_solve_1_var(const HXL3_e_node& equation, HXL3_cf_node& link, const HXL3_globals& settings,
                   bool is_length)
      : HXL3_nr1_data(is_length ? settings.numeric_length_tolerance : HXL3_singular,
                      is_length ? settings.linear_resolution : settings.angular_resolution),
        equation_(equation),
        link_(link) {}

  const HXL3_e_node& equation_;
  HXL3_cf_node& link_;
};

}  // namespace

// --- Its value ---

bool HXL3_e_node::residual(double& value) const {
  if (is_linear_type()) {
    // With a constant of -10, coefficients 2 and 3 and both variables at 2, the sum is 0 and the
    // equation holds.
    value = constant_;
    for (const HXL3_cf_node* link : links_) value += term(*link);
    return true;
  }
  if (HXL3_frustum::HXL3_equation_residual(application_pointer(), value) == HXL3_EQUATION_OK) return true;
  value = 1.0;  // not solved
  return false;
}

bool HXL3_e_node::derivative(HXL3_cf_node& link, double& value) const {
  HXL3_variable_g_node& variable = link.variable();
  const bool is_known =
      link.application_pointer() && is_non_linear_type() &&
      HXL3_frustum::HXL3_equation_derivative_value(application_pointer(), variable.application_pointer(),
                                                   link.application_pointer(), value) == HXL3_EQUATION_OK;
  if (is_known) return true;

  double here = 0.0;
  if (!residual(here)) return false;
  const double step = difference_step(variable);
  // The signed step is also the divisor, so both directions give a slope of the right sign. The
  // guard ends with each pass, so the second try starts from the original value too.
  for (const double signed_step : {step, -step}) {
    const moved_variable moved(variable, signed_step);
    double there = 0.0;
    if (!residual(there)) continue;  // the function may not be defined there: try the other side
    value = (there - here) / signed_step;
    return true;
  }
  return false;
}

bool HXL3_e_node::is_satisfied() const {
  const HXL3_globals& settings = HXL3_current_globals();
  double value = 0.0;
  if (!residual(value)) return false;
  if (std::abs(value) < (is_angular() ? settings.angular_resolution : settings.linear_resolution))
    return true;

  // The rounding error of the sum grows with its largest term.
  double largest = std::abs(constant_);
  // For an equation that isn't linear, the slope at the present values takes the place of the
  // coefficient.
  for (HXL3_cf_node* link : links_) {
    double slope = link->coefficient();
    if (!is_linear_type() && !derivative(*link, slope)) return false;
    largest = std::max(largest, std::abs(slope * link->variable().value()));
  }
  // With a constant of -1000 and a term near 1000, the largest term is 1000 and a residual below
  // 10000 times HXL3_singular is accepted.
  return std::abs(value) < 10 * HXL3_singular * largest;
}

bool HXL3_e_node::value_for(HXL3_cf_node* link, double& value) const {
  if (is_non_linear_type()) {
    // Restores the variable on all ways out, so the caller gets the solution in value alone. The
    // check of the last iterate below is still made with that iterate set, since the guard ends
    // after the return value is computed.
    const moved_variable put_back(link->variable(), 0);
    HXL3_solve_1_var problem(*this, *link);
    if (HXL3_solve_nr1(value, problem, link->variable().value())) return true;
    link->variable().set_value(value);  // the last iterate may be as accurate as rounding errors allow
    return is_satisfied();
  }
  // A coefficient near zero would blow up the quotient, so the equation can't determine this
  // variable.
  if (std::abs(link->coefficient()) < HXL3_angular_resolution()) return false;
  // With a constant of -10, 3 times another variable at 2 and a coefficient of 2 here, the others
  // sum to -4 and the value becomes 2.
  double others = constant_;
  for (const HXL3_cf_node* other : links_)
    if (other != link) others += term(*other);
  value = -others / link->coefficient();
  return true;
}
