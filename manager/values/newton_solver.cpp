#include "values/newton_solver.h"

#include <algorithm>

#include "foundation/globals.h"

namespace {

struct place {
  double at;
  HXL3_nr1_data::evaluation value;

  bool evaluate(HXL3_nr1_data& data) { return data.evaluate(value, at); }
};

// How far it may go at most where the equation is flat.
double longest_step(double at) { return 4.0 * std::max(1.0, std::abs(at)); }

// Whether the residual grows with the unknown.
bool grows(HXL3_nr1_data& data, const place& now) {
  const double growth = now.value.residual * now.value.derivative;
  if (!data.is_root(growth)) return growth > 0.0;
  const double probe = longest_step(now.at);
  place above{now.at + probe, {}}, below{now.at - probe, {}};
  if (!above.evaluate(data)) return true;
  return below.evaluate(data) && std::abs(above.value.residual) > std::abs(below.value.residual);
}

double newton_step(HXL3_nr1_data& data, const place& now) {
  const auto [residual, derivative] = now.value;
  const double limit = longest_step(now.at);
  if (std::abs(residual) > std::abs(derivative * limit)) return grows(data, now) ? -limit : limit;
  return -residual / derivative;
}

// Goes on as long as shorter and shorter steps still lower the residual.
bool find_root(HXL3_nr1_data& data, place& now) {
  constexpr int most_steps = 40, most_halvings = 20;
  for (int i = 0; i < most_steps; ++i) {
    if (data.is_root(now.value.residual)) return true;
    double step = newton_step(data, now);
    const double shortest = HXL3_singular * std::max(1.0, std::abs(now.at));
    bool is_lower = false;
    for (int k = 0; k < most_halvings && !is_lower && std::abs(step) >= shortest; ++k, step *= 0.5) {
      place next{now.at + step, {}};
      is_lower = next.evaluate(data) && std::abs(next.value.residual) < std::abs(now.value.residual);
      if (is_lower) now = next;
    }
    if (!is_lower) return false;
  }
  return false;
}

}  // namespace

bool HXL3_solve_nr1(double& result, HXL3_nr1_data& data, double start) {
  place now{start, {}};
  if (!now.evaluate(data)) return false;
  const bool will_start_do = data.is_acceptable(now.value.residual);
  const bool is_found = find_root(data, now);
  result = !is_found && will_start_do ? start : now.at;
  return is_found || will_start_do || data.is_acceptable(now.value.residual);
}
