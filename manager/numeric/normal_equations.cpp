#include "numeric/normal_equations.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <limits>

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
      place_(size_),
      column_at_(size_),
      held_(size_),
      gradient_(size_),
      solution_(size_) {
  order_blocks(system);
  store_rows();
  find_products(system);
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
    blocks_[order].first = first;
    blocks_[order].size = end_of(chosen) - starts[chosen];
    for (int column = starts[chosen]; column < end_of(chosen); ++column) {
      column_at_[first] = column;
      place_[column] = first++;
    }
  }
  for (int i = 0; i < count; ++i)
    neighbours[i].for_each([&](int other) { blocks_[order_of[other]].shared.push_back(order_of[i]); });
}

void HXL3_normal_equations::store_rows() {
  std::size_t size = 0;
  for (block& rows : blocks_) {
    std::ranges::sort(rows.shared);
    for (const int j : rows.shared) rows.shared_size += blocks_[j].size;
    rows.start = size;
    size += std::size_t(rows.size) * (rows.shared_size + rows.size);
  }
  matrix_.resize(size);
  factor_.resize(size);

  for (const block& rows : blocks_)
    for (const int j : rows.shared) {
      const block& cols = blocks_[j];
      const std::size_t first_run = runs_.size();
      int left = 0, right = 0;
      for (auto a = rows.shared.begin(), b = cols.shared.begin(); b != cols.shared.end();) {
        const int shared_size = blocks_[*b].size;
        if (*a < *b) {
          left += blocks_[*a++].size;
          continue;
        }
        if (*a == *b) {
          run* last = runs_.size() > first_run ? &runs_.back() : nullptr;
          if (last && last->left + last->size == left && last->right + last->size == right)
            last->size += shared_size;
          else
            runs_.push_back({left, right, shared_size});
          left += blocks_[*a++].size;
        }
        right += shared_size;
        ++b;
      }
      run_counts_.push_back(static_cast<int>(runs_.size() - first_run));
    }
}

// --- The matrix ---

void HXL3_normal_equations::find_products(const HXL3_equation_system& system) {
  std::vector<int> block_at(size_);
  for (std::size_t i = 0; i < blocks_.size(); ++i)
    std::fill_n(block_at.begin() + blocks_[i].first, blocks_[i].size, static_cast<int>(i));
  const auto index_of = [&](int row, int column) {
    const block& rows = blocks_[block_at[row]];
    int offset = 0;
    if (block_at[column] == block_at[row])
      offset = rows.shared_size;
    else
      for (const int j : rows.shared) {
        if (j == block_at[column]) break;
        offset += blocks_[j].size;
      }
    const std::size_t start = rows.start + std::size_t(row - rows.first) * (rows.shared_size + rows.size);
    return static_cast<int>(start) + offset + column - blocks_[block_at[column]].first;
  };

  for (const HXL3_equation_system::equation& equation : system.equations()) {
    if (equation.index > 0) continue;
    const std::size_t first = products_.size();
    const int count = static_cast<int>(equation.columns.size());
    for (int a = 0; a < count; ++a)
      for (int b = 0; b < count; ++b) {
        const int row = place_[equation.columns[a]], column = place_[equation.columns[b]];
        if (column <= row) products_.push_back({a, b, index_of(row, column)});
      }
    product_counts_.push_back(static_cast<int>(products_.size() - first));
  }
}

void HXL3_normal_equations::read(const HXL3_equation_system& system, bool only_needed) {
  std::ranges::fill(matrix_, 0.0);
  std::ranges::fill(gradient_, 0.0);
  const product* next = products_.data();
  const int* count = product_counts_.data();
  for (const HXL3_equation_system::equation& equation : system.equations()) {
    if (!only_needed || !equation.row->can_be_redundant(equation.index)) {
      const double* derivatives = equation.derivatives.data();
      for (const product& each : std::span(next, *count))
        matrix_[each.target] += derivatives[each.left] * derivatives[each.right];
      for (std::size_t i = 0; i < equation.columns.size(); ++i)
        gradient_[equation.columns[i]] += derivatives[i] * equation.residual;
    }
    if (equation.index + 1 == equation.row->equation_count()) next += *count++;
  }

  double largest = 0.0;
  for (const block& rows : blocks_)
    for (int i = 0; i < rows.size; ++i)
      largest = std::max(largest, rows.row(matrix_, i)[rows.shared_size + i]);
  least_weight_ = 1e-6 * largest;
}

// --- L Lᵀ = JᵀJ + damping D, block by block ---

namespace {

// Below this share of what it was, nothing is left of a pivot but rounding; above the other one it is sound.
constexpr double vanished = 1e-13;
constexpr double sound = 1e-10;

}  // namespace

void HXL3_normal_equations::factorise(double damping) {
  vanished_pivots_ = doubtful_pivots_ = 0;
  const run* next_run = runs_.data();
  const int* run_count = run_counts_.data();
  for (const block& rows : blocks_) {
    int offset = 0;
    for (const int j : rows.shared) {
      const block& cols = blocks_[j];
      const std::span<const run> common(next_run, *run_count);
      next_run += *run_count++;
      for (int r = 0; r < rows.size; ++r) {
        const double* from = rows.row(matrix_, r) + offset;
        double* left = rows.row(factor_, r);
        double* target = left + offset;
        for (int c = 0; c < cols.size; ++c) {
          const double* right = cols.row(factor_, c);
          double value = from[c];
          for (const run& each : common) value -= HXL3_dot(left + each.left, right + each.right, each.size);
          const double* triangle = right + cols.shared_size;
          for (int k = 0; k < c; ++k) value -= target[k] * triangle[k];
          target[c] = value / triangle[c];
        }
      }
      offset += cols.size;
    }
    for (int r = 0; r < rows.size; ++r) {
      const double* from = rows.row(matrix_, r) + offset;
      double* left = rows.row(factor_, r);
      for (int c = 0; c < r; ++c) {
        const double* right = rows.row(factor_, c);
        left[offset + c] = (from[c] - HXL3_dot(left, right, offset + c)) / right[offset + c];
      }
      const double before = from[r] + damping * std::max(from[r], least_weight_);
      const double pivot = before - HXL3_dot(left, left, offset + r);
      vanished_pivots_ += pivot <= vanished * before;
      doubtful_pivots_ += pivot > vanished * before && pivot < sound * before;
      // What is held, or isn't determined by anything, stays where it is.
      const bool is_free = pivot > vanished * before && !held_[column_at_[rows.first + r]];
      left[offset + r] = is_free ? std::sqrt(pivot) : std::numeric_limits<double>::infinity();
    }
  }
}

double HXL3_normal_equations::solve(double damping, std::span<double> step) {
  factorise(damping);
  for (int column = 0; column < size_; ++column) solution_[place_[column]] = -gradient_[column];
  for (const block& rows : blocks_)
    for (int r = 0; r < rows.size; ++r) {
      const double* factor = rows.row(factor_, r);
      double sum = solution_[rows.first + r];
      for (const int j : rows.shared) {
        const block& cols = blocks_[j];
        for (int k = 0; k < cols.size; ++k) sum -= *factor++ * solution_[cols.first + k];
      }
      for (int k = 0; k < r; ++k) sum -= factor[k] * solution_[rows.first + k];
      solution_[rows.first + r] = sum / factor[r];
    }
  for (auto rows = blocks_.rbegin(); rows != blocks_.rend(); ++rows)
    for (int r = rows->size - 1; r >= 0; --r) {
      const double* factor = rows->row(factor_, r);
      const double x = solution_[rows->first + r] /= factor[rows->shared_size + r];
      for (const int j : rows->shared) {
        const block& cols = blocks_[j];
        for (int k = 0; k < cols.size; ++k) solution_[cols.first + k] -= *factor++ * x;
      }
      for (int k = 0; k < r; ++k) solution_[rows->first + k] -= factor[k] * x;
    }
  for (int column = 0; column < size_; ++column) step[column] = solution_[place_[column]];

  double damped = 0.0;
  for (const block& rows : blocks_)
    for (int r = 0; r < rows.size; ++r) {
      const double x = solution_[rows.first + r];
      damped += damping * std::max(rows.row(matrix_, r)[rows.shared_size + r], least_weight_) * x * x;
    }
  return damped;
}

std::optional<int> HXL3_normal_equations::rank() {
  factorise(0.0);
  if (doubtful_pivots_ > 0) return {};
  return size_ - vanished_pivots_;
}
