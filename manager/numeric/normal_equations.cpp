#include "numeric/normal_equations.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>

#include "foundation/dense_kernels.h"

namespace {

// A set of small numbers.
class bit_set {
 public:
  explicit bit_set(int size) : words_((size + 63) / 64) {}

  void insert(int i) { words_[i / 64] |= bit(i); }
  void erase(int i) { words_[i / 64] &= ~bit(i); }
  bit_set& operator|=(const bit_set& other) {
    for (std::size_t i = 0; i < words_.size(); ++i) words_[i] |= other.words_[i];
    return *this;
  }
  int count() const {
    int sum = 0;
    for (const std::uint64_t word : words_) sum += std::popcount(word);
    return sum;
  }
  template <typename Step>
  void for_each(Step step) const {
    for (std::size_t i = 0; i < words_.size(); ++i)
      for (std::uint64_t rest = words_[i]; rest; rest &= rest - 1)
        step(static_cast<int>(64 * i) + std::countr_zero(rest));
  }

 private:
  static std::uint64_t bit(int i) { return std::uint64_t{1} << i % 64; }

  std::vector<std::uint64_t> words_;
};

}  // namespace

HXL3_normal_equations::HXL3_normal_equations(const HXL3_equation_system& system)
    : size_(system.column_count()),
      stride_(size_),
      place_(size_),
      matrix_(std::size_t(size_) * stride_),
      factor_(matrix_.size()),
      gradient_(size_),
      solution_(size_) {
  order_blocks(system);

  std::vector<int> common;
  for (const block& rows : blocks_)
    for (const int j : rows.filled) {
      const block& cols = blocks_[j];
      common.clear();
      std::ranges::set_intersection(rows.filled, cols.filled, std::back_inserter(common));
      const int first_run = static_cast<int>(common_runs_.size());
      append_runs(common, common_runs_);
      pairs_.push_back({first_run, static_cast<int>(common_runs_.size()) - first_run});
    }
}

// --- The order of elimination ---

// Always next the block that shares an equation with the fewest others. What it leaves behind ties all of
// these together.
void HXL3_normal_equations::order_blocks(const HXL3_equation_system& system) {
  const std::vector<int>& starts = system.column_blocks();
  const int count = static_cast<int>(starts.size());
  const auto end_of = [&](int i) { return i + 1 < count ? starts[i + 1] : size_; };
  std::vector<int> block_of(size_);
  for (int i = 0; i < count; ++i) std::fill(block_of.begin() + starts[i], block_of.begin() + end_of(i), i);

  std::vector<bit_set> neighbours(count, bit_set(count));
  for (const HXL3_equation_system::equation& equation : system.equations()) {
    if (equation.index > 0) continue;
    for (const int a : equation.columns)
      for (const int b : equation.columns)
        if (block_of[a] != block_of[b]) neighbours[block_of[a]].insert(block_of[b]);
  }

  std::vector<int> left(count), order_of(count);
  for (int i = 0; i < count; ++i) left[i] = i;
  blocks_.resize(count);
  for (int order = 0, first = 0; order < count; ++order) {
    const auto next = std::ranges::min_element(left, {}, [&](int i) { return neighbours[i].count(); });
    const int chosen = *next;
    left.erase(next);
    order_of[chosen] = order;
    neighbours[chosen].for_each([&](int other) {
      neighbours[other] |= neighbours[chosen];
      neighbours[other].erase(other);
      neighbours[other].erase(chosen);
    });
    blocks_[order] = {first, end_of(chosen) - starts[chosen], {}, {}};
    for (int column = starts[chosen]; column < end_of(chosen); ++column) place_[column] = first++;
  }
  for (int i = 0; i < count; ++i)
    neighbours[i].for_each([&](int other) { blocks_[order_of[other]].filled.push_back(order_of[i]); });
  for (block& each : blocks_) {
    std::ranges::sort(each.filled);
    append_runs(each.filled, each.runs);
  }
}

void HXL3_normal_equations::append_runs(const std::vector<int>& blocks, std::vector<run>& runs) const {
  const std::size_t first = runs.size();
  for (const int i : blocks) {
    const block& each = blocks_[i];
    if (runs.size() > first && runs.back().first + runs.back().size == each.first)
      runs.back().size += each.size;
    else
      runs.push_back({each.first, each.size});
  }
}

// --- The matrix ---

void HXL3_normal_equations::read(const HXL3_equation_system& system) {
  std::ranges::fill(matrix_, 0.0);
  std::ranges::fill(gradient_, 0.0);
  for (const HXL3_equation_system::equation& equation : system.equations()) {
    const std::size_t count = equation.columns.size();
    for (std::size_t a = 0; a < count; ++a) {
      const double derivative = equation.derivatives[a];
      if (derivative == 0.0) continue;
      gradient_[equation.columns[a]] += derivative * equation.residual;
      const int i = place_[equation.columns[a]];
      for (std::size_t b = 0; b < count; ++b) {
        const int j = place_[equation.columns[b]];
        if (j <= i) row(matrix_, i)[j] += derivative * equation.derivatives[b];
      }
    }
  }
}

double HXL3_normal_equations::largest_diagonal() const {
  double largest = 0.0;
  for (int i = 0; i < size_; ++i) largest = std::max(largest, matrix_[std::size_t(i) * stride_ + i]);
  return largest;
}

// --- L Lᵀ = JᵀJ + damping, block by block ---

void HXL3_normal_equations::factorise(double damping) {
  std::size_t pair = 0;
  for (const block& rows : blocks_) {
    for (const int j : rows.filled) {
      const block& cols = blocks_[j];
      const block_pair& common = pairs_[pair++];
      reduce(rows, cols, std::span(common_runs_).subspan(common.first_run, common.run_count));
      for (int r = rows.first; r < rows.first + rows.size; ++r) {
        double* target = row(factor_, r);
        for (int c = cols.first; c < cols.first + cols.size; ++c) {
          const double* pivot = row(factor_, c);
          for (int k = cols.first; k < c; ++k) target[c] -= target[k] * pivot[k];
          target[c] /= pivot[c];
        }
      }
    }
    reduce(rows, rows, rows.runs);
    for (int r = rows.first; r < rows.first + rows.size; ++r) {
      double* target = row(factor_, r);
      for (int c = rows.first; c <= r; ++c) {
        const double* pivot = row(factor_, c);
        for (int k = rows.first; k < c; ++k) target[c] -= target[k] * pivot[k];
        if (c < r) target[c] /= pivot[c];
      }
      // Rounding can't turn a pivot negative by more than this.
      target[r] = std::sqrt(std::max(target[r] + damping, 0.5 * damping));
    }
  }
}

void HXL3_normal_equations::reduce(const block& rows, const block& cols, std::span<const run> common) {
  for (int r = rows.first; r < rows.first + rows.size; ++r) {
    const double* left = row(factor_, r);
    for (int c = cols.first; c < std::min(cols.first + cols.size, r + 1); ++c) {
      const double* right = row(factor_, c);
      double sum = 0.0;
      for (const run& each : common) sum += HXL3_dot(left + each.first, right + each.first, each.size);
      row(factor_, r)[c] = row(matrix_, r)[c] - sum;
    }
  }
}

void HXL3_normal_equations::solve(double damping, std::span<double> step) {
  factorise(damping);
  for (int column = 0; column < size_; ++column) solution_[place_[column]] = -gradient_[column];
  for (const block& rows : blocks_)
    for (int r = rows.first; r < rows.first + rows.size; ++r) {
      const double* factor = row(factor_, r);
      double sum = solution_[r];
      for (const run& each : rows.runs)
        sum -= HXL3_dot(factor + each.first, solution_.data() + each.first, each.size);
      for (int k = rows.first; k < r; ++k) sum -= factor[k] * solution_[k];
      solution_[r] = sum / factor[r];
    }
  for (auto rows = blocks_.rbegin(); rows != blocks_.rend(); ++rows)
    for (int r = rows->first + rows->size - 1; r >= rows->first; --r) {
      const double* factor = row(factor_, r);
      const double x = solution_[r] /= factor[r];
      for (const run& each : rows->runs)
        HXL3_add_scaled(solution_.data() + each.first, -x, factor + each.first, each.size);
      for (int k = rows->first; k < r; ++k) solution_[k] -= factor[k] * x;
    }
  for (int column = 0; column < size_; ++column) step[column] = solution_[place_[column]];
}
