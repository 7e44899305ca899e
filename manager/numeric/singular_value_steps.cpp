#include "numeric/singular_value_steps.h"

#include <algorithm>
#include <cmath>

#include "foundation/dense_kernels.h"
#include "foundation/singular_values.h"
#include "foundation/thresholds.h"
#include "numeric/levenberg_marquardt.h"

namespace {

// The derivatives of all equations, and below them as many rows of 0 as it takes for a square.
HXL3_dense_matrix read_slopes(const HXL3_subdiagram& system) {
  const std::span<const HXL3_subdiagram::equation> equations = system.equations();
  const int count = static_cast<int>(equations.size()), columns = system.unknown_count();
  HXL3_dense_matrix slopes(std::max(count, columns), columns);
  for (int i = 0; i < count; ++i)
    equations[i].add_to({slopes.row(i), static_cast<std::size_t>(columns)}, 1.0);
  return slopes;
}

// The shortest one that solves the equations as if they were linear. None when they aren't numbers.
HXL3_dense_vector find_step(const HXL3_subdiagram& system) {
  HXL3_svd svd;
  if (!HXL3_svd_decompose(read_slopes(system), svd)) return {};
  const double least = HXL3_only_rounding * svd.values.at(0);
  for (double& value : svd.values)
    if (!(value > least)) value = 0.0;
  HXL3_dense_vector residuals(svd.left.cols());
  std::ranges::transform(system.equations(), residuals.begin(), &HXL3_subdiagram::equation::residual);
  return HXL3_svd_back_substitute(svd, residuals);
}

}  // namespace

void HXL3_refine(HXL3_subdiagram& system) {
  constexpr int most_columns = 60;
  constexpr double most_error = 1e5;  // in resolutions
  const double error = HXL3_greatest_error(system);
  if (error <= 1.0 || error > most_error || system.unknown_count() > most_columns ||
      system.unknown_count() == 0)
    return;
  const double least_step = 1e-13 * system.size(), most_step = 0.1 * system.size();
  HXL3_subdiagram_state start;
  system.save(start);
  // A step may bend what holds already, and the next ones see to that. What can only just be reached, each
  // brings half of the way nearer.
  for (int i = 0; i < HXL3_most_steps; ++i) {
    HXL3_dense_vector step = find_step(system);
    const double length = std::sqrt(HXL3_dot(step.data(), step.data(), step.size()));
    if (!(length > least_step && length < most_step)) break;
    system.limit_step({step.data(), static_cast<std::size_t>(step.size())});
    system.take_step(step.data());
    if (!system.evaluate()) break;
    if (HXL3_greatest_error(system) <= 1.0) return;
  }
  system.restore(start);
  system.evaluate();
}
