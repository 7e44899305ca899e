#include "numeric/refinement.h"

#include <algorithm>

#include "foundation/singular_values.h"
#include "numeric/iteration.h"

namespace {

// The shortest step that solves the equations as if they were linear. None when they aren't numbers.
HXL3_dense_vector find_step(const HXL3_equation_system& system) {
  constexpr double least_share = 1e-12;  // of the clearest direction
  const std::span<const HXL3_equation_system::equation> equations = system.equations();
  const int count = static_cast<int>(equations.size()), columns = system.column_count();
  HXL3_dense_matrix matrix(std::max(count, columns), columns);
  HXL3_dense_vector residuals(matrix.rows());
  for (int i = 0; i < count; ++i) {
    residuals.at(i) = equations[i].residual;
    equations[i].add_to({matrix.row(i), static_cast<std::size_t>(columns)}, 1.0);
  }
  HXL3_svd svd;
  if (columns == 0 || !HXL3_svd_decompose(matrix, svd)) return {};
  for (double& value : svd.values)
    if (value < least_share * svd.values.at(0)) value = 0.0;
  return HXL3_svd_back_substitute(svd, residuals);
}

}  // namespace

void HXL3_refine(HXL3_equation_system& system) {
  constexpr int most_columns = 60, most_steps = 25;
  constexpr double most_error = 1e5;  // in resolutions
  const double error = HXL3_greatest_error(system);
  if (error <= 1.0 || error > most_error || system.column_count() > most_columns) return;
  HXL3_group_places start;
  system.save(start);
  // A step may bend what holds already, and the next ones see to that.
  for (int i = 0; i < most_steps; ++i) {
    HXL3_dense_vector step = find_step(system);
    if (step.size() == 0) break;
    system.shorten_to_limit({step.data(), static_cast<std::size_t>(step.size())});
    system.take_step(step.data());
    if (!system.evaluate()) break;
    if (HXL3_greatest_error(system) <= 1.0) return;
  }
  system.restore(start);
  system.evaluate();
}
