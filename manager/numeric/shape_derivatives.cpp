#include <algorithm>
#include <cmath>

#include "numeric/subdiagram.h"

// Only the application knows how a shape depends on other geometry. So all derivatives with respect to the
// unknowns of that geometry are difference quotients. As the Jacobian is sparse, one step gives many of them
// (Curtis, Powell and Reid 1974).

void HXL3_subdiagram::group_shape_unknowns() {
  std::vector<std::vector<std::size_t>> rows_with(unknown_count_);  // by their first equations
  for (std::size_t first = 0; first < equations_.size(); first += equations_[first].row->equation_count())
    for (const int unknown : equations_[first].columns)
      if (rows_with[unknown].empty() || rows_with[unknown].back() != first)
        rows_with[unknown].push_back(first);
  std::vector<std::vector<char>> is_in(equations_.size());  // each group, by each row
  for (const int unknown : shapes_.all_columns()) {
    std::size_t group = 0;
    const auto is_free = [&](std::size_t row) { return group >= is_in[row].size() || !is_in[row][group]; };
    while (!std::ranges::all_of(rows_with[unknown], is_free)) ++group;
    if (group == shape_groups_.size()) shape_groups_.emplace_back();
    shape_groups_[group].unknowns.push_back(unknown);
    for (const std::size_t row : rows_with[unknown]) {
      is_in[row].resize(std::max(is_in[row].size(), group + 1));
      is_in[row][group] = true;
      shape_groups_[group].rows.push_back({row, unknown});
    }
  }
}

bool HXL3_subdiagram::differentiate_shapes() {
  if (shape_groups_.empty()) group_shape_unknowns();
  // Central differences are most exact with about the cube root of the rounding error.
  const double step = 1e-6 * size_;
  std::vector<double> quotients;  // of all equations of a group
  for (const shape_group& group : shape_groups_) {
    quotients.clear();
    if (!add_difference_quotients(group, step, quotients) ||
        !add_difference_quotients(group, -step, quotients))
      return false;
    const double* quotient = quotients.data();
    for (const auto& [first, unknown] : group.rows)
      for (int i = 0; i < equations_[first].row->equation_count(); ++i, ++quotient) {
        double left = *quotient;  // all goes to the first entry of a column that is listed twice
        for (std::size_t k = 0; k < equations_[first].columns.size(); ++k)
          if (equations_[first].columns[k] == unknown)
            equations_[first + i].derivatives[k] = std::exchange(left, 0.0);
      }
  }
  bring_followers();
  shapes_.follow();
  return true;
}

// Adds half of each central difference quotient. A second call, with the opposite step, adds the other half.
bool HXL3_subdiagram::add_difference_quotients(const shape_group& group, double step,
                                               std::vector<double>& quotients) {
  HXL3_subdiagram_state here;
  save(here);
  std::vector<double> steps(unknown_count_), unused;
  for (const int unknown : group.unknowns) steps[unknown] = step;
  take_step(steps.data());
  bring_followers();
  shapes_.follow();
  bool is_defined = true;
  std::size_t next = 0;
  for (const auto& [first, unknown] : group.rows) {
    const HXL3_matrix_row& row = *equations_[first].row;
    std::array<HXL3_equation, HXL3_matrix_row::max_equations> stated;
    unused.resize(std::max(unused.size(), equations_[first].columns.size()));
    for (int i = 0; i < row.equation_count(); ++i) {
      stated[i].residual = 0.0;
      stated[i].derivatives_ = unused.data();
    }
    is_defined = row.evaluate_beside(stated.data());
    quotients.resize(std::max(quotients.size(), next + row.equation_count()));
    for (int i = 0; i < row.equation_count(); ++i) {
      const double residual = (row.is_angle(i) ? length_per_radian_ : 1.0) * stated[i].residual;
      is_defined = is_defined && std::isfinite(residual);
      quotients[next++] += residual / (2.0 * step);
    }
    if (!is_defined) break;
  }
  restore(here);
  return is_defined;
}
