/*
 * Counts how many equations of a system are independent and, where some are not, finds the
 * constraints to blame. The rank comes from the factorisation in the normal equations, or from
 * singular values of the full matrix where that gives none. The search for over-defining
 * constraints runs only after a rank below the number of equations, and looks only at equations
 * that may not be redundant.
 */
#include "numeric/redundancy.h"

#include <algorithm>

#include "foundation/singular_values.h"

namespace {

using equation = HXL3_equation_system::equation;

// Keeps the system's order, which puts the equations of one row next to each other if the system
// does.
std::vector<const equation*> equations_of(const HXL3_equation_system& system, bool only_needed) {
  std::vector<const equation*> chosen;
  for (const equation& each : system.equations())
    if (!only_needed || !each.row->can_be_redundant(each.index)) chosen.push_back(&each);
  return chosen;
}

// Row i of the matrix is chosen[i], so the analysis can be read back by the same index.
HXL3_rank_analysis analyse(const HXL3_equation_system& system, std::span<const equation* const> chosen) {
  const int columns = system.column_count();
  HXL3_dense_matrix matrix(static_cast<int>(chosen.size()), columns);
  for (int i = 0; i < std::ssize(chosen); ++i)
    chosen[i]->add_to({matrix.row(i), static_cast<std::size_t>(columns)}, 1.0);
  return HXL3_svd_rank_analysis(matrix);
}

// Those of the needed equations that others of them say too.
std::vector<const equation*> dependent_equations(const HXL3_equation_system& system,
                                                 HXL3_normal_equations& normal) {
  constexpr double rounding = 1e-7;
  std::vector<const equation*> needed = equations_of(system, true);
  // Reads again, with the needed equations only, because HXL3_rank_of has left all of them in
  // `normal`. The rank below is compared with their number.
  normal.read(system, true);
  if (const std::optional<int> rank = normal.rank()) {
    if (*rank == std::ssize(needed)) return {};
    // With this rounding, a share of 0.99999995 counts as independent and is dropped, while 0.9999
    // stays as dependent.
    std::erase_if(needed, [&](const equation* e) { return normal.share_of_its_own(*e) > 1.0 - rounding; });
    return needed;
  }
  const HXL3_rank_analysis analysis = analyse(system, needed);
  if (analysis.rank == std::ssize(needed)) return {};
  std::size_t i = 0;
  // The counter is captured by reference, so copies of the predicate share it.
  std::erase_if(needed, [&](const equation*) { return analysis.rows[i++] == HXL3_ROW_INDEPENDENT; });
  return needed;
}

}  // namespace

// Mostly the factorisation of the iteration tells. Near a special position it takes singular values.
int HXL3_rank_of(const HXL3_equation_system& system, HXL3_normal_equations& normal) {
  normal.read(system);
  if (const std::optional<int> rank = normal.rank()) return *rank;
  return analyse(system, equations_of(system, false)).rank;
}

HXL3_redundancy HXL3_find_redundancy(const HXL3_equation_system& system, HXL3_normal_equations& normal) {
  HXL3_redundancy found{HXL3_rank_of(system, normal), {}};
  if (found.rank == std::ssize(system.equations())) return found;
  for (const equation* each : dependent_equations(system, normal)) {
    // Neighbouring equations of one constraint give one entry: from A, A, B come A and B.
    HXL3_v_node* constraint = &each->row->constraint();
    if (found.over_defining.empty() || found.over_defining.back() != constraint)
      found.over_defining.push_back(constraint);
  }
  return found;
}

double HXL3_conditioning(const HXL3_equation_system& system) {
  return analyse(system, equations_of(system, false)).condition_ratio;
}
