#include "numeric/singular_value_steps.h"

#include <algorithm>
#include <cmath>

#include "foundation/dense_kernels.h"
#include "foundation/singular_values.h"
#include "foundation/thresholds.h"
#include "numeric/convergence.h"

namespace {

// With rows of zeros below it, if there are fewer equations than unknowns.
HXL3_dense_matrix read_jacobian(const HXL3_subdiagram& system) {
  const std::span<const HXL3_subdiagram::equation> equations = system.equations();
  const int count = static_cast<int>(equations.size()), columns = system.unknown_count();
  HXL3_dense_matrix jacobian(std::max(count, columns), columns);
  for (int i = 0; i < count; ++i)
    equations[i].add_to({jacobian.row(i), static_cast<std::size_t>(columns)}, 1.0);
  return jacobian;
}

// The least-squares step of least norm. Empty where the derivatives aren't finite.
HXL3_dense_vector find_step(const HXL3_subdiagram& system) {
  HXL3_svd svd;
  if (!HXL3_svd_decompose(read_jacobian(system), svd)) return {};
  const double least = HXL3_relative_rounding * svd.values.at(0);
  for (double& value : svd.values)
    if (!(value > least)) value = 0.0;
  HXL3_dense_vector residuals(svd.left.cols());
  std::ranges::transform(system.equations(), residuals.begin(), &HXL3_subdiagram::equation::residual);
  return HXL3_svd_back_substitute(svd, residuals);
}

}  // namespace

void HXL3_take_singular_value_steps(HXL3_subdiagram& system) {
  constexpr int most_unknowns = 60;    // the time grows with the cube of their number
  constexpr double most_error = 1e5;   // in tolerances: from farther off, steps lead anywhere
  constexpr double most_length = 0.1;  // of a step, in sizes of the system
  const double error = HXL3_greatest_error(system);
  if (error <= 1.0 || error > most_error || system.unknown_count() > most_unknowns ||
      system.unknown_count() == 0)
    return;
  HXL3_subdiagram_state start;
  system.save(start);
  // A step may violate constraints that hold already, and the next ones see to that. Near a singular
  // solution, each step halves the error.
  for (int i = 0; i < HXL3_max_newton_steps; ++i) {
    HXL3_dense_vector step = find_step(system);
    const double length = std::sqrt(HXL3_dot(step.data(), step.data(), step.size()));
    if (!(length > 1e-13 * system.size() && length < most_length * system.size())) break;
    system.limit_step({step.data(), static_cast<std::size_t>(step.size())});
    system.take_step(step.data());
    if (!system.evaluate()) break;
    if (HXL3_greatest_error(system) <= 1.0) return;
  }
  system.restore(start);
  system.evaluate();
}
