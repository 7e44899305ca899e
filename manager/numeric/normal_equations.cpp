/*
 * Builds JᵀJ from the derivatives of a system, factorises it front by front, and gets steps,
 * projections and the rank from that. The constructor settles where each derivative goes; `read`
 * then fills `entries_`, `gradient_` and `diagonal_`, and `factorise` adds the products of the
 * entries to the fronts. `solve_again` and `project_to_null_space` rest on the last factorisation.
 * Long equations are split into pieces, joined by linking columns that stand behind the unknowns
 * and don't show in the results.
 */
#include "numeric/normal_equations.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <limits>

#include "foundation/dense_kernels.h"
#include "foundation/tolerance.h"
#include "numeric/elimination_order.h"
#include "numeric/stretched_equations.h"

namespace {

constexpr int whole = -1;  // an equation that isn't stretched
// A pivot that is less than this share of its diagonal entry is only rounding.
constexpr double rounding = 1e-13;

}  // namespace

HXL3_normal_equations::HXL3_normal_equations(const HXL3_subdiagram& system)
    : size_(system.unknown_count()),
      linking_count_(HXL3_linking_column_count(system)),
      factor_(HXL3_elimination_order(system), system.memory()),
      rows_(system.memory()),
      merged_at_(system.memory()),
      positions_(system.memory()),
      runs_(system.memory()),
      held_(size_),
      weights_(size_, 1.0),
      diagonal_(size_ + linking_count_, system.memory()),
      least_pivots_(size_ + linking_count_, system.memory()),
      gradient_(size_, system.memory()) {
  weights_.resize(size_ + linking_count_);  // linking columns aren't damped
  find_rows(system);
}

double HXL3_normal_equations::products_a_step() const {
  // The square of the mean column length, times the columns. With 1000 entries in 100 columns that
  // is 10² · 100 = 1000² / 100 = 10000.
  const auto entries = static_cast<double>(factor_.entry_count());
  return entries * entries / std::max(1, size_);
}

// --- The structure ---

void HXL3_normal_equations::find_rows(const HXL3_subdiagram& system) {
  // The goals are included, so that the structure fits whether or not they are read later.
  const std::span<const HXL3_subdiagram::equation> equations = system.all_equations();
  std::size_t listed_count = 0;
  for (const HXL3_subdiagram::equation& each : equations) listed_count += each.columns.size();
  rows_.reserve(equations.size());
  merged_at_.reserve(listed_count + 2 * linking_count_);
  positions_.reserve(listed_count + 2 * linking_count_);
  std::pmr::vector<std::size_t> first_positions(system.memory());  // of each of the rows
  first_positions.reserve(equations.size());
  std::pmr::vector<int> listed(system.memory());
  listed.reserve(12);  // columns of two bodies
  int next_linking = size_;
  for (int i = 0; i < std::ssize(equations); i += equations[i].row->equation_count()) {
    const int pieces = HXL3_piece_count(equations[i]);
    for (int piece = 0; piece < pieces; ++piece) {
      listed.clear();
      for (const int column : pieces > 1 ? HXL3_piece(equations[i].columns, piece) : equations[i].columns)
        listed.push_back(factor_.position_of(column));
      // Neighbouring pieces share a linking column: three pieces list 10, then 10 and 11, then 11.
      // `merge` writes its weights in this same order, after the derivatives.
      if (piece > 0) listed.push_back(factor_.position_of(next_linking++));
      if (piece + 1 < pieces) listed.push_back(factor_.position_of(next_linking));
      if (listed.empty()) continue;
      first_positions.push_back(positions_.size());
      const auto first = positions_.insert(positions_.end(), listed.begin(), listed.end());
      // Positions that don't strictly ascend are out of order or listed twice. The later code
      // needs them ascending and different.
      if (std::ranges::adjacent_find(listed, std::greater_equal()) != listed.end()) {
        std::sort(first, positions_.end());
        positions_.erase(std::unique(first, positions_.end()), positions_.end());
      }
      // For the listed positions 7, 3, 7 the different ones are 3, 7, and the places are 1, 0, 1.
      for (const int position : listed)
        merged_at_.push_back(static_cast<int>(std::find(first, positions_.end(), position) - first));
      rows_.push_back({i, equations[i].row->equation_count(), pieces > 1 ? piece : whole,
                       static_cast<int>(listed.size()), static_cast<int>(positions_.end() - first)});
    }
  }
  assign_to_fronts(system, first_positions);
}

void HXL3_normal_equations::assign_to_fronts(const HXL3_subdiagram& system,
                                             std::span<const std::size_t> first_positions) {
  const std::span<const front> fronts = factor_.fronts();
  std::pmr::vector<int> front_of(size_ + linking_count_, system.memory());  // by positions
  for (std::size_t i = 0; i < fronts.size(); ++i)
    std::fill_n(front_of.begin() + fronts[i].first, fronts[i].size, static_cast<int>(i));
  // A run ends where another body begins, even if its positions follow on directly. Linking
  // columns are runs of their own.
  std::pmr::vector<char> begins_body(size_ + linking_count_, system.memory());
  for (const int column : system.column_blocks()) begins_body[factor_.position_of(column)] = true;
  for (int column = size_; column < size_ + linking_count_; ++column)
    begins_body[factor_.position_of(column)] = true;

  // The positions of each row ascend, so its first one belongs to the front that is eliminated
  // first.
  rows_of_front_ =
      HXL3_index_sets::by_keys(static_cast<int>(fronts.size()), static_cast<int>(rows_.size()),
                               [&](int i) { return std::array{front_of[positions_[first_positions[i]]]}; });
  runs_.reserve(2 * rows_.size());
  std::size_t entry_count = 0;
  for (int i = 0; i < rows_of_front_.count(); ++i)
    for (const int k : rows_of_front_[i]) {
      jacobian_rows& rows = rows_[k];
      // Numbered in the order in which `factorise` visits the fronts, so that it reads the entries
      // from start to end.
      rows.first_entry = entry_count;
      entry_count += std::size_t(rows.count) * rows.width;
      rows.first_run = static_cast<int>(runs_.size());
      const int* const positions = &positions_[first_positions[k]];
      // Positions 4, 5, 6, 9, where bodies begin at 4 and 9, give runs of 3 and 1. The first
      // column opens a run in any case, so `runs_.back()` is never that of another row.
      for (int column = 0; column < rows.width; ++column)
        if (column > 0 && !begins_body[positions[column]] && positions[column] == positions[column - 1] + 1)
          ++runs_.back().size;
        else
          runs_.push_back({factor_.row_of(fronts[i], positions[column]), 1});
      rows.run_count = static_cast<int>(runs_.size()) - rows.first_run;
    }
  // The memory isn't initialised: `read` has to come before the first factorisation.
  entries_ = {system.memory().allocate_object<double>(entry_count), entry_count};
}

// --- The equations ---

void HXL3_normal_equations::read(std::span<const HXL3_subdiagram::equation> equations) {
  std::ranges::fill(gradient_, 0.0);
  std::ranges::fill(diagonal_, 0.0);
  // Both pointers move along with `rows_`: `to` by the listed columns, `positions` by the
  // different ones.
  const int *to = merged_at_.data(), *positions = positions_.data();
  for (const jacobian_rows& each : rows_) {
    double* merged = &entries_[each.first_entry];
    if (each.first_equation >= std::ssize(equations)) {  // goals come last, and may be left out
      // The zeros are needed because `add_products` goes through these rows too. The pointers may
      // stay behind: rows are in the order of the equations, so all that follow are left out as
      // well.
      std::fill_n(merged, each.count * each.width, 0.0);
      continue;
    }
    for (int i = 0; i < each.count; ++i, merged += each.width) {
      const HXL3_subdiagram::equation& from = equations[each.first_equation + i];
      // With no column listed twice, each entry is assigned exactly once, and nothing has to be
      // cleared before.
      if (each.piece == whole && each.width == each.listed_count) {
        for (int k = 0; k < each.width; ++k) {
          const int column = from.columns[k];
          const double derivative = from.derivatives[k];
          gradient_[column] += from.residual * derivative;
          diagonal_[column] += derivative * derivative;
          merged[to[k]] = derivative;
        }
        continue;
      }
      // The gradient is that of the whole equation, so only its first piece adds it; `whole` is -1
      // and passes too.
      if (each.piece <= 0) from.add_to(gradient_, from.residual);
      std::fill_n(merged, each.width, 0.0);
      merge(from, each, to, merged);
      // Squares are taken after merging: derivatives 2 and 3 in the same column count as 25, not
      // as 13.
      for (int k = 0; k < each.width; ++k)
        diagonal_[factor_.column_at(positions[k])] += merged[k] * merged[k];
    }
    to += each.listed_count;
    positions += each.width;
  }
}

// For an equation that lists a column twice, or is stretched. The pieces are weighted so that the sum of
// their squared residuals is that of the equation.
void HXL3_normal_equations::merge(const HXL3_subdiagram::equation& from, const jacobian_rows& rows,
                                  const int* to, double* merged) {
  if (rows.piece == whole) {
    for (const double derivative : from.derivatives) merged[*to++] += derivative;
    return;
  }
  const int count = HXL3_piece_count(from);
  // With n pieces, the linking columns can spread a sum s evenly, s / n to each, and n · (√n · s /
  // n)² = s². For s = 8 in four pieces: the weight is 2, each piece gives 2 · 2 = 4, and 4 · 16 =
  // 64.
  const double weight = std::sqrt(count);
  for (const double derivative : HXL3_piece(from.derivatives, rows.piece))
    merged[*to++] += weight * derivative;
  // The two weights cancel when the pieces are added up, which leaves the equation itself.
  if (rows.piece > 0) merged[*to++] += weight;
  if (rows.piece + 1 < count) merged[*to] -= weight;
}

// --- The factorisation ---

namespace {

// With a size that the compiler knows, all factors stay in registers.
template <int size>
void add_square(double* target, std::size_t height, const double* left, const double* right) {
  // The target can't overlap these copies, so the factors needn't be loaded again after each
  // store.
  double columns[size], rows[size];
  std::copy_n(left, size, columns);
  std::copy_n(right, size, rows);
  for (int i = 0; i < size; ++i, target += height)
    for (int k = 0; k < size; ++k) target[k] += columns[i] * rows[k];
}

// Column i of the target gets `left[i]` times `right`. Runs of 3 or 6 columns take the fixed
// sizes.
void add_outer_product(double* target, std::size_t height, const double* left, int columns,
                       const double* right, int rows) {
  if (columns == 3 && rows == 3) return add_square<3>(target, height, left, right);
  if (columns == 6 && rows == 6) return add_square<6>(target, height, left, right);
  for (int i = 0; i < columns; ++i, target += height) HXL3_add_scaled(target, left[i], right, rows);
}

}  // namespace

void HXL3_normal_equations::factorise(double damping) {
  damping_ = damping;
  for (int column = 0; column < size_ + linking_count_; ++column) {
    const bool is_held = column < size_ && held_[column];
    // No pivot is greater than infinity, so a held unknown is left out and its step is 0. An empty
    // column without damping has the limit 0 and the pivot 0, and is left out as well.
    least_pivots_[factor_.position_of(column)] =
        is_held ? std::numeric_limits<double>::infinity()
                : rounding * (diagonal_[column] + damping * weights_[column]);
  }
  // The counter relies on being called once for each front, in the order of `fronts()`.
  factor_.factorise(least_pivots_, [&, i = 0](const front& own) mutable {
    for (const int k : rows_of_front_[i++]) add_products(own, rows_[k]);
    // Only the front's own columns are damped here. Those of the border get their damping in their
    // own front, and would otherwise get it twice.
    for (int column = 0; column < own.size; ++column)
      factor_.column_of(own, column).entries[column] +=
          damping * weights_[factor_.column_at(own.first + column)];
  });
}

// Entries above the diagonal aren't read.
void HXL3_normal_equations::add_products(const front& own, const jacobian_rows& rows) {
  const std::span runs = std::span(runs_).subspan(rows.first_run, rows.run_count);
  const double* left = &entries_[rows.first_entry];
  for (int i = 0; i < rows.count; ++i)
    for (auto column = runs.begin(); column != runs.end(); left += column++->size) {
      // `height` holds for the whole run, so a run must lie entirely among the front's own columns
      // or entirely in its border, where the distance between columns differs.
      const auto [target, height] = factor_.column_of(own, column->row);
      const double* right = left;
      for (auto row = column; row != runs.end(); right += row++->size)
        add_outer_product(target + row->row, height, left, column->size, right, row->size);
    }
}

double HXL3_normal_equations::solve(double damping, std::span<double> step) {
  // Set before factorising, which already does the forward substitution; `solve_again` has to ask
  // for it.
  set_right_side(gradient_);
  factorise(damping);
  read_solution(step);
  double damped = 0.0;
  for (int column = 0; column < size_; ++column) damped += weights_[column] * step[column] * step[column];
  return damping * damped;
}

void HXL3_normal_equations::solve_again(std::span<const double> gradient, std::span<double> step) {
  // The gradient is copied before the step is written, so both may be the same memory;
  // `project_to_null_space` relies on that.
  set_right_side(gradient);
  factor_.substitute_forward();
  read_solution(step);
}

void HXL3_normal_equations::set_right_side(std::span<const double> gradient) {
  const std::span<double> right_side = factor_.right_side();
  for (int column = 0; column < size_; ++column) right_side[factor_.position_of(column)] = -gradient[column];
  // The residual of a stretched equation is shared evenly by its pieces, so at a linking column
  // the parts from its two sides cancel.
  for (int column = size_; column < size_ + linking_count_; ++column)
    right_side[factor_.position_of(column)] = 0.0;
}

void HXL3_normal_equations::read_solution(std::span<double> step) {
  const std::span<const double> solution = factor_.substitute_back();
  for (int column = 0; column < size_; ++column) step[column] = solution[factor_.position_of(column)];
}

void HXL3_normal_equations::project_to_null_space(std::span<double> vector) {
  solve_again(vector, vector);
  // With weights of 1, a component with the eigenvalue λ of JᵀJ is now scaled by d / (λ + d),
  // where d is the damping: by 1 in the null space, by about 1e-6 for λ = 1 and d = 1e-6.
  for (double& each : vector) each *= -damping_;
}

// --- The rank ---

bool HXL3_normal_equations::determine_all_unknowns() const {
  constexpr double least_pivot = 1e-4, negligible_damping = 1e-9;  // shares of a diagonal entry
  return std::ranges::all_of(factor_.fronts(), [&](const front& own) {
    for (int i = 0; i < own.size; ++i) {
      const double entry = diagonal_[factor_.column_at(own.first + i)];
      // The pivot is 1 / inverse². For an entry of 4 and an inverse of 10 it is 0.01, a share of
      // 0.0025, and passes. The negated condition also fails for NaN, and an inverse of 0 means a
      // pivot left out.
      const double inverse = factor_.inverse_root(own, i);
      if (!(damping_ < negligible_damping * entry && inverse > 0.0 &&
            least_pivot * entry * inverse * inverse < 1.0))
        return false;
    }
    return true;
  });
}

// Columns in which all derivatives are rounding.
void HXL3_normal_equations::leave_out(double negligible) {
  // This changes `entries_` and `diagonal_` until the next `read`.
  const int* positions = positions_.data();
  for (const jacobian_rows& each : rows_) {
    double* entry = &entries_[each.first_entry];
    for (int i = 0; i < each.count; ++i)
      for (int k = 0; k < each.width; ++k, ++entry)
        if (diagonal_[factor_.column_at(positions[k])] <= negligible) *entry = 0.0;
    positions += each.width;
  }
  for (double& each : diagonal_)
    if (each <= negligible) each = 0.0;
}

std::optional<int> HXL3_normal_equations::rank() {
  constexpr int large = 500;       // unknowns: singular values would take too long
  constexpr double sound = 1e-10;  // pivots, as shares of their diagonal entries
  double greatest = 0.0;
  for (const double each : diagonal_) greatest = std::max(greatest, each);
  // The diagonal holds squares of lengths, so the resolution is squared too. Without this step, a
  // column of mere rounding would be measured against its own tiny diagonal and could count as
  // independent.
  leave_out(greatest * HXL3_angular_resolution() * HXL3_angular_resolution());

  factorise(0.0);
  int rank = 0;
  double least = 1.0, next_least = 1.0;
  for (const front& own : factor_.fronts())
    for (int i = 0; i < own.size; ++i) {
      const double root = 1.0 / factor_.inverse_root(own, i);
      // The inverse root of a pivot left out is 0, which makes this infinite: such a column adds
      // nothing to the rank.
      if (!std::isfinite(root)) continue;
      ++rank;
      // What elimination left of the diagonal entry. After two shares of 1e-3 the limit is 1e-13 /
      // 1e-6 = 1e-7, well above `sound`. From `large` unknowns on, a doubtful pivot is counted all
      // the same.
      const double share = root * root / diagonal_[factor_.column_at(own.first + i)];
      // Small pivots make the rounding greater in all later ones.
      if (share < std::max(sound, rounding / (least * next_least)) && size_ < large) return {};
      // Must come before `least` changes: with 0.2 and 0.5 so far, a share of 0.1 makes 0.2 the
      // next least, then 0.1 the least.
      next_least = std::min(next_least, std::max(least, share));
      least = std::min(least, share);
    }
  // Each linking column came with one more piece. An equation in three pieces has rank 3 with its
  // two linking columns, and counts as 1.
  return rank - linking_count_;
}
