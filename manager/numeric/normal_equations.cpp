#include "numeric/normal_equations.h"

#include <algorithm>
#include <cmath>
#include <type_traits>
#include <utility>

#include "foundation/dense_kernels.h"
#include "numeric/elimination_order.h"

HXL3_normal_equations::HXL3_normal_equations(const HXL3_equation_system& system)
    : size_(system.column_count()),
      place_(size_),
      column_at_(size_),
      products_(system.memory()),
      held_(size_),
      weights_(size_, 1.0),
      matrix_(system.memory()),
      factor_(system.memory()),
      gradient_(size_),
      solution_(size_) {
  order_columns(system);
  store_rows();
  find_products(system);
}

// --- The matrix ---

void HXL3_normal_equations::order_columns(const HXL3_equation_system& system) {
  int first = 0;
  for (HXL3_elimination_block& each : HXL3_elimination_order(system)) {
    blocks_.push_back({.first = first, .size = static_cast<int>(each.columns.size())});
    blocks_.back().shared = std::move(each.tied);
    for (const int column : each.columns) {
      column_at_[first] = column;
      place_[column] = first++;
    }
  }
}

void HXL3_normal_equations::store_rows() {
  std::size_t size = 0;
  for (block& rows : blocks_) {
    rows.first_offset = static_cast<int>(offsets_.size());
    for (const int j : rows.shared) {
      offsets_.push_back(rows.shared_size);
      rows.shared_size += blocks_[j].size;
    }
    rows.start = size;
    size += std::size_t(rows.size) * (rows.shared_size + rows.size);
  }
  matrix_.resize(size);
  factor_.resize(size);

  for (const block& rows : blocks_)
    for (std::size_t i = 0; i < rows.shared.size(); ++i)
      find_runs(rows, blocks_[rows.shared[i]], offsets_[rows.first_offset + i]);
}

// What is tied to thousands isn't walked through for each of them.
void HXL3_normal_equations::find_runs(const block& rows, const block& cols, int offset) {
  const std::size_t first = runs_.size();
  const auto add = [&](int left, int right, int size) {
    run* last = runs_.size() > first ? &runs_.back() : nullptr;
    if (last && last->left + last->size == left && last->right + last->size == right)
      last->size += size;
    else
      runs_.push_back({left, right, size});
  };
  int right = 0;
  auto shared = rows.shared.begin();
  for (const int j : cols.shared) {
    shared = std::lower_bound(shared, rows.shared.end(), j);  // the earlier block itself comes after all
    if (*shared == j)
      add(offsets_[rows.first_offset + (shared - rows.shared.begin())], right, blocks_[j].size);
    right += blocks_[j].size;
  }
  add(offset, cols.shared_size, 0);
  run_counts_.push_back(static_cast<int>(runs_.size() - first));
}

void HXL3_normal_equations::find_products(const HXL3_equation_system& system) {
  std::vector<int> block_of(size_);
  for (std::size_t i = 0; i < blocks_.size(); ++i)
    std::fill_n(block_of.begin() + blocks_[i].first, blocks_[i].size, static_cast<int>(i));
  // Where a row of the block has its value for an earlier column, or its own.
  const auto offset_in = [&](int number, int column) {
    const block& rows = blocks_[number];
    if (column >= rows.first) return rows.shared_size + column - rows.first;
    const int before = block_of[column];
    const auto place = std::ranges::lower_bound(rows.shared, before) - rows.shared.begin();
    return offsets_[rows.first_offset + place] + column - blocks_[before].first;
  };

  std::size_t most = 0;  // of what is between two bodies
  for (const HXL3_equation_system::equation& equation : system.all_equations())
    if (equation.index == 0) most += 2 * equation.columns.size();
  products_.reserve(most);
  product_counts_.reserve(system.all_equations().size());
  std::vector<product> stretches;  // of places that follow each other within a block; the target is the first
  for (const HXL3_equation_system::equation& equation : system.all_equations()) {
    if (equation.index > 0) continue;
    stretches.clear();
    const int count = static_cast<int>(equation.columns.size());
    for (int i = 0, last = -1; i < count; ++i) {
      const int place = place_[equation.columns[i]];
      if (i > 0 && place == last + 1 && block_of[place] == block_of[last])
        ++stretches.back().size;
      else
        stretches.push_back({0, i, 1, place});
      last = place;
    }
    const std::size_t first = products_.size();
    for (int left = 0; left < count; ++left) {
      const int row = place_[equation.columns[left]];
      const block& rows = blocks_[block_of[row]];
      const int start = static_cast<int>(rows.row(matrix_, row - rows.first) - matrix_.data());
      for (const product& each : stretches)
        if (each.target <= row)
          products_.push_back({left, each.right, std::min(each.size, row - each.target + 1),
                               start + offset_in(block_of[row], each.target)});
    }
    product_counts_.push_back(static_cast<int>(products_.size() - first));
  }
}

void HXL3_normal_equations::clear() {
  std::ranges::fill(matrix_, 0.0);
  std::ranges::fill(gradient_, 0.0);
}

void HXL3_normal_equations::read(std::span<const HXL3_equation_system::equation> equations) {
  clear();
  const product* next = products_.data();
  const int* count = product_counts_.data();
  for (const HXL3_equation_system::equation& equation : equations) {
    const double* derivatives = equation.derivatives.data();
    for (const product& each : std::span(next, *count))
      if (const double left = derivatives[each.left]; left != 0.0)
        HXL3_add_scaled(&matrix_[each.target], left, derivatives + each.right, each.size);
    equation.add_to(gradient_, equation.residual);
    if (equation.index + 1 == equation.row->equation_count()) next += *count++;
  }
}

// --- L Lᵀ = JᵀJ + damping, block by block ---

namespace {

// Below this share of what it was, nothing is left of a pivot but rounding.
constexpr double vanished = 1e-13;

// Subtracts the products of some rows with one other: of several at once they take little longer than of one.
template <int count>
void subtract_products(double (&from)[count], const double* rows, std::size_t stride, const double* other,
                       int size) {
  double sums[count][2] = {};
  int i = 0;
  for (; i + 2 <= size; i += 2)
    for (int k = 0; k < count; ++k)
      for (int lane = 0; lane < 2; ++lane) sums[k][lane] += rows[k * stride + i + lane] * other[i + lane];
  for (int k = 0; k < count; ++k)
    from[k] -= sums[k][0] + sums[k][1] + (i < size ? rows[k * stride + i] * other[i] : 0.0);
}

// Four by four, and then the rest.
void for_groups_of_rows(int first, int last, auto step) {
  for (; first + 4 <= last; first += 4) step(first, std::integral_constant<int, 4>());
  if (first + 2 <= last) step(first, std::integral_constant<int, 2>()), first += 2;
  if (first < last) step(first, std::integral_constant<int, 1>());
}

}  // namespace

// Column by column: what several rows have there doesn't depend on each other, so it is found at the same
// time.
void HXL3_normal_equations::factorise(double damping) {
  const run* next_run = runs_.data();
  const int* run_count = run_counts_.data();
  for (const block& rows : blocks_) {
    const std::size_t stride = rows.shared_size + rows.size;
    int offset = 0;
    for (const int j : rows.shared) {
      const block& cols = blocks_[j];
      const std::span<const run> before(next_run, *run_count - 1);
      const run& last = next_run[before.size()];
      next_run += *run_count++;
      for (int c = 0; c < cols.size; ++c) {
        const double* right = cols.row(factor_, c);
        const auto fill_rows = [&]<int count>(int r, std::integral_constant<int, count>) {
          double values[count], *left = rows.row(factor_, r);
          for (int k = 0; k < count; ++k) values[k] = rows.row(matrix_, r + k)[offset + c];
          for (const run& each : before)
            subtract_products(values, left + each.left, stride, right + each.right, each.size);
          subtract_products(values, left + last.left, stride, right + last.right, last.size + c);
          for (int k = 0; k < count; ++k)
            left[k * stride + offset + c] = values[k] * right[cols.shared_size + c];
        };
        for_groups_of_rows(0, rows.size, fill_rows);
      }
      offset += cols.size;
    }
    for (int c = 0; c < rows.size; ++c) {
      const int place = offset + c;
      double* right = rows.row(factor_, c);
      const int column = column_at_[rows.first + c];
      const double before = rows.row(matrix_, c)[place] + damping * weights_[column];
      const double pivot = before - HXL3_dot(right, right, place);
      // What is held, or isn't determined by anything, stays where it is.
      const bool is_free = pivot > vanished * before && !held_[column];
      right[place] = is_free ? 1.0 / std::sqrt(pivot) : 0.0;
      const auto fill_rows = [&]<int count>(int r, std::integral_constant<int, count>) {
        double values[count], *left = rows.row(factor_, r);
        for (int k = 0; k < count; ++k) values[k] = rows.row(matrix_, r + k)[place];
        subtract_products(values, left, stride, right, place);
        for (int k = 0; k < count; ++k) left[k * stride + place] = values[k] * right[place];
      };
      for_groups_of_rows(c + 1, rows.size, fill_rows);
    }
  }
}

double HXL3_normal_equations::solve(double damping, std::span<double> step) {
  factorise(damping);
  solve_again(gradient_, step);
  double damped = 0.0;
  for (int column = 0; column < size_; ++column) damped += weights_[column] * step[column] * step[column];
  return damping * damped;
}

void HXL3_normal_equations::solve_again(std::span<const double> gradient, std::span<double> step) {
  for (int column = 0; column < size_; ++column) solution_[place_[column]] = -gradient[column];
  substitute_forward();
  for (auto rows = blocks_.rbegin(); rows != blocks_.rend(); ++rows)
    for (int r = rows->size - 1; r >= 0; --r) {
      const double* factor = rows->row(factor_, r);
      const double x = solution_[rows->first + r] *= factor[rows->shared_size + r];
      for (const int j : rows->shared) {
        const block& cols = blocks_[j];
        HXL3_add_scaled(&solution_[cols.first], -x, factor, cols.size);
        factor += cols.size;
      }
      HXL3_add_scaled(&solution_[rows->first], -x, factor, r);
    }
  for (int column = 0; column < size_; ++column) step[column] = solution_[place_[column]];
}

void HXL3_normal_equations::substitute_forward() {
  for (const block& rows : blocks_)
    for (int r = 0; r < rows.size; ++r) {
      const double* factor = rows.row(factor_, r);
      double sum = solution_[rows.first + r];
      for (const int j : rows.shared) {
        const block& cols = blocks_[j];
        sum -= HXL3_dot(factor, &solution_[cols.first], cols.size);
        factor += cols.size;
      }
      sum -= HXL3_dot(factor, &solution_[rows.first], r);
      solution_[rows.first + r] = sum * factor[r];
    }
}

std::optional<int> HXL3_normal_equations::rank() {
  constexpr int large = 500;  // another way to find it takes too long
  constexpr double sound = 1e-10;
  const auto on_diagonal = [](const block& rows, auto& values, int r) -> auto& {
    return rows.row(values, r)[rows.shared_size + r];
  };
  double longest = 0.0;
  for (const block& rows : blocks_)
    for (int r = 0; r < rows.size; ++r) longest = std::max(longest, on_diagonal(rows, matrix_, r));
  // What no equation feels may still hold their rounding.
  const double negligible = longest * HXL3_angular_resolution() * HXL3_angular_resolution();
  for (const block& rows : blocks_)
    for (int r = 0; r < rows.size; ++r)
      if (double& before = on_diagonal(rows, matrix_, r); before <= negligible) before = 0.0;

  factorise(0.0);
  int rank = 0;
  double thinnest = 1.0, next_thinnest = 1.0;
  for (const block& rows : blocks_)
    for (int r = 0; r < rows.size; ++r) {
      const double root = 1.0 / on_diagonal(rows, factor_, r);
      if (!std::isfinite(root)) continue;
      ++rank;
      const double share = root * root / on_diagonal(rows, matrix_, r);
      // Thin pivots make the rounding larger in all that come after them, one after the other.
      if (share < std::max(sound, vanished / (thinnest * next_thinnest)) && size_ < large) return {};
      next_thinnest = std::min(next_thinnest, std::max(thinnest, share));
      thinnest = std::min(thinnest, share);
    }
  return rank;
}
