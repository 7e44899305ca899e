#include "numeric/rank.h"

#include "foundation/singular_values.h"

namespace {

HXL3_rank_analysis analyse(const HXL3_equation_system& system) {
  const std::span<const HXL3_equation_system::equation> equations = system.equations();
  const int columns = system.column_count();
  HXL3_dense_matrix matrix(static_cast<int>(equations.size()), columns);
  for (int i = 0; i < std::ssize(equations); ++i)
    equations[i].add_to({matrix.row(i), static_cast<std::size_t>(columns)}, 1.0);
  return HXL3_svd_rank_analysis(matrix);
}

}  // namespace

// Mostly the factorisation of the iteration tells. Near a special position it takes singular values.
int HXL3_rank_of(const HXL3_equation_system& system, HXL3_normal_equations& normal) {
  normal.read(system);
  if (const std::optional<int> rank = normal.rank()) return *rank;
  return analyse(system).rank;
}

double HXL3_conditioning(const HXL3_equation_system& system) { return analyse(system).condition_ratio; }
