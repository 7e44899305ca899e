#include "numeric/redundancy.h"

#include <algorithm>

#include "foundation/singular_values.h"

namespace {

using equation = HXL3_equation_system::equation;

bool is_needed(const equation& e) { return !e.row->can_be_redundant(e.index); }

// Mostly the factorisation of the iteration tells. Near a special position it takes singular values.
int rank_of(const HXL3_equation_system& system, HXL3_normal_equations& normal, bool only_needed) {
  normal.read(system, only_needed);
  if (const std::optional<int> rank = normal.rank()) return *rank;

  std::vector<const equation*> chosen;
  for (const equation& each : system.equations())
    if (!only_needed || is_needed(each)) chosen.push_back(&each);
  const int size = std::max(static_cast<int>(chosen.size()), system.column_count());
  HXL3_dense_matrix matrix(size, size);
  for (int i = 0; i < std::ssize(chosen); ++i)
    for (std::size_t k = 0; k < chosen[i]->columns.size(); ++k)
      matrix.at(i, chosen[i]->columns[k]) += chosen[i]->derivatives[k];
  return HXL3_svd_rank_analysis(matrix).rank;
}

}  // namespace

HXL3_redundancy HXL3_find_redundancy(const HXL3_equation_system& system, HXL3_normal_equations& normal) {
  const int rank = rank_of(system, normal, false);
  if (rank == std::ssize(system.equations())) return {rank, false};
  const auto needed_count = std::ranges::count_if(system.equations(), is_needed);
  return {rank, rank_of(system, normal, true) < needed_count};
}
