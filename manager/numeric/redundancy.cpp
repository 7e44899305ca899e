#include "numeric/redundancy.h"

#include "foundation/singular_values.h"

namespace {

template <typename Choice>
int rank_of(const HXL3_equation_system& system, Choice is_chosen) {
  std::vector<const HXL3_equation_system::equation*> chosen;
  for (const HXL3_equation_system::equation& equation : system.equations())
    if (is_chosen(equation)) chosen.push_back(&equation);
  if (chosen.empty()) return 0;
  const int size = std::max(static_cast<int>(chosen.size()), system.column_count());
  HXL3_dense_matrix matrix(size, size);
  for (std::size_t i = 0; i < chosen.size(); ++i)
    for (std::size_t k = 0; k < chosen[i]->columns.size(); ++k)
      matrix.at(static_cast<int>(i), chosen[i]->columns[k]) += chosen[i]->derivatives[k];
  return HXL3_svd_rank_analysis(matrix).rank;
}

}  // namespace

HXL3_redundancy HXL3_find_redundancy(const HXL3_equation_system& system) {
  const auto is_needed = [](const HXL3_equation_system::equation& equation) {
    return !equation.row->can_be_redundant(equation.index);
  };
  const auto needed_count = std::ranges::count_if(system.equations(), is_needed);
  return {rank_of(system, [](const auto&) { return true; }), rank_of(system, is_needed) < needed_count};
}
