#include "numeric/iteration.h"

#include <algorithm>
#include <cmath>

#include "foundation/tolerance.h"

// The method of Levenberg and Marquardt. Every step is one of least squares, so it makes no difference
// whether the equations are fewer or more than the unknowns, or depend on each other: what they leave open
// moves as little as possible. Damping shortens the steps where the equations are far from linear. It shrinks
// with the residuals (Yamashita and Fukushima 2001), and towards a solution the steps become those of
// Newton's method.

namespace {

constexpr int max_steps = 100;

double half_square(const HXL3_equation_system& system) {
  double sum = 0.0;
  for (const HXL3_equation_system::equation& equation : system.equations())
    sum += equation.residual * equation.residual;
  return 0.5 * sum;
}

}  // namespace

double HXL3_greatest_error(const HXL3_equation_system& system) {
  const HXL3_g3_unshared_globals& settings = HXL3_current_g3_globals();
  const double angle_tolerance = settings.angular_resolution * system.length_per_radian();
  double greatest = 0.0;
  for (const HXL3_equation_system::equation& equation : system.equations()) {
    const double tolerance =
        equation.row->is_angle(equation.index) ? angle_tolerance : settings.linear_resolution;
    greatest = std::max(greatest, std::abs(equation.residual) / tolerance);
  }
  return greatest;
}

HXL3_iteration_end HXL3_iterate(HXL3_equation_system& system, HXL3_normal_equations& normal) {
  if (!system.evaluate()) return HXL3_iteration_end::undefined;
  std::vector<double> step(system.column_count());
  normal.read(system);
  double error = half_square(system);
  double caution = 1e-3;
  for (int i = 0; i < max_steps && error > 0.0; ++i) {
    const double scale = normal.largest_diagonal();
    const double closeness = std::min(1.0, std::sqrt(2.0 * error) / system.size());
    const double damping = scale * std::max(1e-13, caution * closeness);
    normal.solve(damping, step);
    system.save_places();
    system.take_step(step.data());
    const bool is_defined = system.evaluate();
    const double new_error = is_defined ? half_square(system) : 0.0;
    double predicted = 0.0;
    for (int k = 0; k < system.column_count(); ++k)
      predicted += 0.5 * step[k] * (damping * step[k] - normal.gradient()[k]);
    const double gain = (error - new_error) / predicted;
    if (!is_defined || !(new_error < error)) {
      system.restore_places();
      caution = std::max(4.0 * caution, 1e-6);
      if (caution * closeness > 1e10) break;
      continue;
    }
    if (gain > 0.75) caution *= 0.1;
    if (gain < 0.25) caution *= 4.0;
    const bool is_last = new_error > 0.81 * error && HXL3_greatest_error(system) < 1e-3;
    error = new_error;
    normal.read(system);
    if (is_last || HXL3_greatest_error(system) < 1e-6) break;
  }
  system.evaluate();
  return HXL3_greatest_error(system) <= 1.0 ? HXL3_iteration_end::solved : HXL3_iteration_end::stuck;
}
