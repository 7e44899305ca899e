#include "numeric/conflicting_equations.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <queue>
#include <set>
#include <span>
#include <tuple>
#include <utility>

#include "foundation/thresholds.h"

namespace {

using equations = std::vector<HXL3_attributed_equation>;
using constraint_set = std::unordered_set<const HXL3_v_node*>;

double error_of(const HXL3_attributed_equation& each) { return std::abs(each.equation->residual); }

// Bodies, and places on curves: each has a block of columns.
std::vector<int> blocks_of(const HXL3_attributed_equation& each, std::span<const int> first_columns) {
  std::vector<int> blocks;
  for (const int column : each.equation->columns)
    blocks.push_back(
        static_cast<int>(std::ranges::upper_bound(first_columns, column) - first_columns.begin()) - 1);
  std::ranges::sort(blocks);
  blocks.erase(std::unique(blocks.begin(), blocks.end()), blocks.end());
  return blocks;
}

// In the order in which a breadth-first search from the greatest error completes them. Of equally near
// bodies, the one with most equations to reached bodies comes next: so the smallest loops close first.
equations put_nearest_first(const equations& all, const HXL3_subdiagram& system) {
  std::vector<std::vector<int>> blocks_at;                                  // of each equation
  std::vector<std::vector<std::size_t>> at(system.column_blocks().size());  // equations of each block
  for (std::size_t i = 0; i < all.size(); ++i)
    for (const int block : blocks_at.emplace_back(blocks_of(all[i], system.column_blocks())))
      at[block].push_back(i);
  struct candidate {
    int level = std::numeric_limits<int>::max(), rank = 0;  // less one for each equation to a reached body
    bool is_reached = false;
  };
  std::vector<candidate> blocks(at.size());
  std::set<std::tuple<int, int, int>> next;
  const auto offer = [&](int block, int level) {
    candidate& each = blocks[block];
    if (each.is_reached) return;
    next.erase({each.level, each.rank, block});
    each.level = std::min(each.level, level);
    next.emplace(each.level, --each.rank, block);
  };
  equations ordered;
  std::vector<std::size_t> open;  // blocks of each equation that aren't reached
  for (std::size_t i = 0; i < all.size(); ++i) {
    open.push_back(blocks_at[i].size());
    if (blocks_at[i].empty()) ordered.push_back(all[i]);  // nothing changes it
  }
  for (const int block : blocks_at[std::ranges::max_element(all, {}, error_of) - all.begin()])
    offer(block, 0);
  while (!next.empty()) {
    const auto [level, rank, block] = *next.begin();
    next.erase(next.begin());
    blocks[block].is_reached = true;
    for (const std::size_t i : at[block]) {
      if (--open[i] == 0) ordered.push_back(all[i]);
      for (const int other : blocks_at[i]) offer(other, level + 1);
    }
  }
  return ordered;
}

// An equation after elimination: the part that is independent of earlier equations.
struct reduced_row {
  double residual = 0.0;
  double pivot = 0.0;  // 0 when its derivatives depend on those of earlier equations
  int pivot_column = 0;
  std::vector<std::pair<int, double>> derivatives = {};
  std::vector<std::pair<int, double>> multipliers = {};  // of the reduced rows that were subtracted
};

// Sparse Gaussian elimination, row by row, with the greatest derivative of each row as its pivot.
class elimination {
 public:
  explicit elimination(int unknown_count) : derivatives_(unknown_count), row_with_pivot_(unknown_count, -1) {}

  const reduced_row& add(const HXL3_subdiagram::equation& equation) {
    constexpr double rounding = 1e-9;  // of derivatives, which are of the order of 1
    reduced_row reduced{equation.residual};
    for (std::size_t i = 0; i < equation.columns.size(); ++i)
      change(equation.columns[i], equation.derivatives[i]);
    while (!next_.empty()) {
      const int i = next_.top();
      next_.pop();
      const reduced_row& each = rows_[i];
      if (derivatives_[each.pivot_column] == 0.0) continue;
      const double factor = derivatives_[each.pivot_column] / each.pivot;
      for (const auto& [column, derivative] : each.derivatives) change(column, -factor * derivative);
      derivatives_[each.pivot_column] = 0.0;
      reduced.residual -= factor * each.residual;
      reduced.multipliers.emplace_back(i, factor);
    }
    std::ranges::sort(changed_);
    for (const int column : changed_) {
      const double left = std::exchange(derivatives_[column], 0.0);
      if (std::abs(left) < rounding) continue;
      reduced.derivatives.emplace_back(column, left);
      if (std::abs(left) <= std::abs(reduced.pivot)) continue;
      reduced.pivot = left;
      reduced.pivot_column = column;
    }
    changed_.clear();
    if (reduced.pivot != 0.0) row_with_pivot_[reduced.pivot_column] = static_cast<int>(rows_.size());
    return rows_.emplace_back(std::move(reduced));
  }

  // The last reduced row as a combination of equations: the factor of each.
  std::vector<double> factors_of_last() const {
    std::vector<double> factors(rows_.size());
    factors.back() = 1.0;
    for (std::size_t i = rows_.size(); i-- > 0;)
      for (const auto& [other, multiplier] : rows_[i].multipliers) factors[other] -= multiplier * factors[i];
    return factors;
  }

 private:
  void change(int column, double by) {
    if (derivatives_[column] == 0.0) {
      changed_.push_back(column);
      if (row_with_pivot_[column] >= 0) next_.push(row_with_pivot_[column]);
    }
    derivatives_[column] += by;
  }

  std::vector<reduced_row> rows_;
  std::vector<double> derivatives_;                                  // of the next row, in all columns
  std::vector<int> changed_;                                         // its columns
  std::vector<int> row_with_pivot_;                                  // in each column, or -1
  std::priority_queue<int, std::vector<int>, std::greater<>> next_;  // rows to subtract
};

// Finds the first equation that can't hold together with earlier ones, or else the one that takes the longest
// step, if that is longer than `least_step`. Returns its constraint and those of the earlier equations that
// it depends on. Only errors count that are greater than `clear` for each equation of the combination.
constraint_set find_first_conflict(const equations& some, const HXL3_subdiagram& system, double clear,
                                   double least_step) {
  constexpr double least_factor = 1e-4;  // of an equation; with a smaller one it takes no part
  elimination reduced(system.unknown_count());
  constraint_set found;
  for (const HXL3_attributed_equation& each : some) {
    const reduced_row& last = reduced.add(*each.equation);
    const double error = std::abs(last.residual), pivot = std::abs(last.pivot);
    if (error <= least_step * pivot || error <= clear) continue;
    const std::vector<double> factors = reduced.factors_of_last();
    const auto [least, greatest] = std::ranges::minmax(factors);
    if (error <= clear * std::max(-least, greatest)) continue;
    found.clear();
    for (std::size_t i = 0; i < factors.size(); ++i)
      if (std::abs(factors[i]) > least_factor) found.insert(some[i].constraint);
    if (error > system.size() * pivot) break;
    least_step = error / pivot;
  }
  return found;
}

double clear_error(const equations& all) {
  return HXL3_small_fraction * error_of(*std::ranges::max_element(all, {}, error_of));
}

}  // namespace

// The deletion filter of Chinneck and Dravnieks (1991): a constraint is left out for good if the others still
// contradict each other.
constraint_set HXL3_find_conflict(const equations& all, const HXL3_subdiagram& system) {
  constexpr std::size_t most_tried = 60;  // equations, each by an elimination: among more, that took seconds
  if (all.empty()) return {};
  const double clear = clear_error(all);
  equations some = put_nearest_first(all, system);
  constraint_set found = find_first_conflict(some, system, clear, 0.0);
  const auto keep_found = [&] {
    std::erase_if(
        some, [&found](const HXL3_attributed_equation& each) { return !found.contains(each.constraint); });
  };
  keep_found();
  for (std::size_t i = 0; i < some.size() && some.size() <= most_tried;) {
    const HXL3_v_node* tried = some[i].constraint;
    const auto is_tried = [tried](const HXL3_attributed_equation& each) { return each.constraint == tried; };
    equations others = some;
    std::erase_if(others, is_tried);
    if (constraint_set fewer = find_first_conflict(others, system, clear, system.size()); !fewer.empty()) {
      found = std::move(fewer);
      keep_found();
      i = 0;
    } else {
      while (i < some.size() && is_tried(some[i])) ++i;
    }
  }
  return found;
}

constraint_set HXL3_find_blocking(const equations& all, const HXL3_subdiagram& system) {
  if (all.empty()) return {};
  return find_first_conflict(put_nearest_first(all, system), system, clear_error(all), system.size());
}
