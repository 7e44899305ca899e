/*
 * Walks from a start value to a root of one equation: each round takes a Newton step and halves it
 * until the absolute residual falls. An iterate keeps its place together with what was evaluated
 * there, and it is replaced only by one with a smaller residual, so the walk never ends at a
 * larger residual than it began with.
 */
#include "values/newton_solver.h"

#include <algorithm>

#include "foundation/globals.h"

namespace {

struct iterate {
  double at;
  HXL3_nr1_data::evaluation value;

  bool evaluate(HXL3_nr1_data& data) { return data.evaluate(value, at); }
};

// The longest step, taken where the derivative vanishes.
double longest_step(double at) { return 4.0 * std::max(1.0, std::abs(at)); }

// Whether the absolute residual increases with the unknown. Where the derivative vanishes, the values on
// both sides are compared.
bool is_increasing(HXL3_nr1_data& data, const iterate& now) {
  // Half the slope of the squared residual: with residual -2 and derivative 3 it is -6, so the
  // absolute residual falls upwards.
  const double growth = now.value.residual * now.value.derivative;
  if (!data.is_root(growth)) return growth > 0.0;
  const double probe = longest_step(now.at);
  iterate above{now.at + probe, {}}, below{now.at - probe, {}};
  if (!above.evaluate(data)) return true;
  return below.evaluate(data) && std::abs(above.value.residual) > std::abs(below.value.residual);
}

double newton_step(HXL3_nr1_data& data, const iterate& now) {
  const auto [residual, derivative] = now.value;
  const double limit = longest_step(now.at);
  // Compared as a product, so that a derivative of 0 divides nothing. At 0.5 the limit is 4:
  // residual 1 and derivative 0.1 give -4 instead of -10.
  if (std::abs(residual) > std::abs(derivative * limit)) return is_increasing(data, now) ? -limit : limit;
  return -residual / derivative;
}

// Ends when no fraction of the step decreases the residual.
bool find_root(HXL3_nr1_data& data, iterate& now) {
  constexpr int most_steps = 40, most_halvings = 20;
  for (int i = 0; i < most_steps; ++i) {
    if (data.is_root(now.value.residual)) return true;
    double step = newton_step(data, now);
    const double shortest = HXL3_singular * std::max(1.0, std::abs(now.at));
    bool is_lower = false;
    for (int k = 0; k < most_halvings && !is_lower && std::abs(step) >= shortest; ++k, step *= 0.5) {
      iterate next{now.at + step, {}};
      is_lower = next.evaluate(data) && std::abs(next.value.residual) < std::abs(now.value.residual);
      if (is_lower) now = next;
    }
    if (!is_lower) return false;
  }
  return false;
}

}  // namespace

bool HXL3_solve_nr1(double& result, HXL3_nr1_data& data, double start) {
  iterate now{start, {}};
  if (!now.evaluate(data)) return false;
  const bool is_start_acceptable = data.is_acceptable(now.value.residual);
  const bool is_found = find_root(data, now);
  // Without a root, an acceptable start is kept even where the walk got lower.
  result = !is_found && is_start_acceptable ? start : now.at;
  return is_found || is_start_acceptable || data.is_acceptable(now.value.residual);
}
