#include "numeric/normal_equations.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "foundation/dense_kernels.h"
#include "numeric/elimination_order.h"
#include "numeric/long_equations.h"
#include "numeric/row_products.h"

HXL3_normal_equations::HXL3_normal_equations(const HXL3_equation_system& system)
    : size_(system.column_count()),
      sum_count_(HXL3_sum_count(system)),
      place_(size_ + sum_count_),
      column_at_(size_ + sum_count_),
      products_(system.memory()),
      held_(size_),
      weights_(size_, 1.0),
      matrix_(system.memory()),
      factor_(system.memory()),
      updates_(system.memory()),
      gradient_(size_),
      solution_(size_ + sum_count_) {
  weights_.resize(size_ + sum_count_);  // sums aren't damped
  order_columns(system);
  find_products(system);
}

// --- The matrix ---

void HXL3_normal_equations::order_columns(const HXL3_equation_system& system) {
  int first = 0;
  std::size_t size = 0, most_updates = 0, most_later = 0;
  std::vector<int> waiting;  // blocks whose update isn't taken over yet
  for (const HXL3_elimination_block& each : HXL3_elimination_order(system)) {
    const int width = static_cast<int>(each.columns.size()), later = static_cast<int>(each.later.size());
    const std::size_t free = waiting.empty() ? 0 : blocks_[waiting.back()].end_of_update();
    block& made = blocks_.emplace_back();
    made = {.first = first,
            .size = width,
            .height = width + later,
            .first_later = static_cast<int>(later_.size()),
            .first_before = static_cast<int>(before_.size()),
            .n_before = each.n_before,
            .start = size,
            .update = free,
            .free = free};
    for (int i = 0; i < each.n_before; ++i) {
      const block& before = blocks_[waiting.back()];
      find_rows_of(before, made, each.later);
      made.update = before.update;
      before_.push_back(waiting.back());
      waiting.pop_back();
    }
    waiting.push_back(static_cast<int>(blocks_.size()) - 1);
    later_.insert(later_.end(), each.later.begin(), each.later.end());
    row_in_next_.resize(later_.size());
    for (const int column : each.columns) {
      column_at_[first] = column;
      place_[column] = first++;
    }
    size += std::size_t(width) * made.height;
    most_updates = std::max(most_updates, free + std::size_t(later) * later);
    most_later = std::max(most_later, each.later.size());
  }
  matrix_.resize(size);
  factor_.resize(size);
  updates_.resize(most_updates);
  later_part_.resize(most_later);
}

// Both are in the order of elimination.
void HXL3_normal_equations::find_rows_of(const block& before, const block& next,
                                         const std::vector<int>& later) {
  auto row = later.begin();
  for (int i = before.first_later; i < before.first_later + before.later_size(); ++i) {
    const int place = later_[i];
    if (place < next.first + next.size) {
      row_in_next_[i] = place - next.first;
      continue;
    }
    row = std::find(row, later.end(), place);
    row_in_next_[i] = next.size + static_cast<int>(row - later.begin());
  }
}

void HXL3_normal_equations::find_products(const HXL3_equation_system& system) {
  std::vector<int> block_of(size_ + sum_count_);
  for (std::size_t i = 0; i < blocks_.size(); ++i)
    std::fill_n(block_of.begin() + blocks_[i].first, blocks_[i].size, static_cast<int>(i));
  // Where a column of a block has its value for a later one, or its own.
  const auto row_in = [&](const block& own, int place) {
    if (place < own.first + own.size) return place - own.first;
    const auto first = later_.begin() + own.first_later;
    return own.size + static_cast<int>(std::lower_bound(first, first + own.later_size(), place) - first);
  };

  std::vector<char> begins(size_);  // a body
  for (const int column : system.column_blocks()) begins[column] = true;
  begins.resize(size_ + sum_count_, true);
  product_counts_.reserve(system.all_equations().size());
  std::vector<product> stretches;  // of one body each; the target is the first place
  const auto add_products_of = [&](std::span<const int> columns, int start) {
    stretches.clear();
    for (int i = 0; i < std::ssize(columns); ++i) {
      const int column = columns[i];
      if (i > 0 && !begins[column] && column == columns[i - 1] + 1)
        ++stretches.back().rows;
      else
        stretches.push_back({start + i, 0, start + i, 1, place_[column], 0});
    }
    for (const product& left : stretches) {
      const block& own = blocks_[block_of[left.target]];
      const int first = static_cast<int>(own.column(matrix_, left.target - own.first) - matrix_.data());
      for (const product& right : stretches)
        if (right.target + right.rows > left.target && right.target >= own.first)
          products_.push_back({left.right, left.rows, right.right, right.rows,
                               first + row_in(own, right.target), own.height});
    }
  };
  int next_sum = size_;
  for (const HXL3_equation_system::equation& equation : system.all_equations()) {
    if (equation.index > 0) continue;
    const std::size_t before = products_.size();
    if (const int pieces = HXL3_piece_count(equation); pieces == 1) {
      add_products_of(equation.columns, 0);
    } else {
      for (int piece = 0, start = 0; piece < pieces; ++piece) {
        const std::span<const int> some = HXL3_piece(equation.columns, piece);
        std::vector<int> columns(some.begin(), some.end());
        if (piece > 0) columns.push_back(next_sum++);
        if (piece + 1 < pieces) columns.push_back(next_sum);
        add_products_of(columns, start);
        start += static_cast<int>(columns.size());
      }
    }
    product_counts_.push_back(static_cast<int>(products_.size() - before));
  }
}

// With the sums before and after each piece. All errors of the pieces together count as much as that of the
// equation.
std::span<const double> HXL3_normal_equations::derivatives_in_pieces(
    const HXL3_equation_system::equation& equation, int count) {
  const double weight = std::sqrt(count);
  in_pieces_.clear();
  for (int piece = 0; piece < count; ++piece) {
    for (const double each : HXL3_piece(equation.derivatives, piece)) in_pieces_.push_back(weight * each);
    if (piece > 0) in_pieces_.push_back(weight);
    if (piece + 1 < count) in_pieces_.push_back(-weight);
  }
  return in_pieces_;
}

void HXL3_normal_equations::clear() {
  std::ranges::fill(matrix_, 0.0);
  std::ranges::fill(gradient_, 0.0);
}

namespace {

// With a count that the compiler knows, all factors stay in registers.
template <int rows>
void add_products(double* target, int height, const double* left, int columns, const double* right) {
  double factors[rows];
  std::copy_n(right, rows, factors);
  for (int i = 0; i < columns; ++i, target += height)
    if (const double factor = left[i]; factor != 0.0)
      for (int k = 0; k < rows; ++k) target[k] += factor * factors[k];
}

}  // namespace

void HXL3_normal_equations::read(std::span<const HXL3_equation_system::equation> equations) {
  clear();
  const product* next = products_.data();
  const int* count = product_counts_.data();
  for (const HXL3_equation_system::equation& equation : equations) {
    const int pieces = HXL3_piece_count(equation);
    const double* const derivatives =
        pieces == 1 ? equation.derivatives.data() : derivatives_in_pieces(equation, pieces).data();
    for (const product& each : std::span(next, *count)) {
      double* const target = &matrix_[each.target];
      const double *left = derivatives + each.left, *right = derivatives + each.right;
      switch (each.rows) {
        case 6: add_products<6>(target, each.height, left, each.columns, right); break;
        case 3: add_products<3>(target, each.height, left, each.columns, right); break;
        default:
          for (int i = 0; i < each.columns; ++i)
            HXL3_add_scaled(target + std::size_t(i) * each.height, left[i], right, each.rows);
      }
    }
    equation.add_to(gradient_, equation.residual);
    if (equation.index + 1 == equation.row->equation_count()) next += *count++;
  }
}

// --- L Lᵀ = JᵀJ + damping, block by block ---

namespace {

// Below this share of what it was, nothing is left of a pivot but rounding.
constexpr double vanished = 1e-13;

constexpr int at_once = 4;  // columns

}  // namespace

void HXL3_normal_equations::factorise(double damping) {
  damping_ = damping;
  for (const block& own : blocks_) {
    std::copy_n(own.column(matrix_, 0), std::size_t(own.size) * own.height, own.column(factor_, 0));
    for (int i = 0; i < own.size; ++i)
      own.column(factor_, i)[i] += damping * weights_[column_at_[own.first + i]];
    const std::size_t later = own.later_size();
    double* const update = updates_.data() + own.free;
    std::fill_n(update, later * later, 0.0);
    for (int i = 0; i < own.n_before; ++i) take_over(blocks_[before_[own.first_before + i]], own, update);
    eliminate(own, damping);
    HXL3_row_products{update,
                      later,
                      own.later_size(),
                      own.later_size(),
                      own.column(factor_, 0) + own.size,
                      std::size_t(own.height),
                      own.size}
        .subtract();
    if (own.update != own.free) std::copy_n(update, later * later, updates_.data() + own.update);
  }
}

void HXL3_normal_equations::take_over(const block& before, const block& own, double* update) {
  const int later = before.later_size();
  const int* row = row_in_next_.data() + before.first_later;
  const double* from = updates_.data() + before.update;
  for (int i = 0; i < later; ++i, from += later) {
    double* to = row[i] < own.size ? own.column(factor_, row[i])
                                   : update + std::size_t(row[i] - own.size) * own.later_size() - own.size;
    for (int k = i; k < later; ++k) to[row[k]] += from[k];
  }
}

void HXL3_normal_equations::eliminate(const block& own, double damping) {
  for (int first = 0; first < own.size; first += at_once) {
    const int last = std::min(first + at_once, own.size);
    HXL3_row_products{own.column(factor_, first) + first,
                      std::size_t(own.height),
                      own.height - first,
                      last - first,
                      own.column(factor_, 0) + first,
                      std::size_t(own.height),
                      first}
        .subtract();
    for (int i = first; i < last; ++i) {
      double* column = own.column(factor_, i);
      const int at = column_at_[own.first + i];
      const double before = own.column(matrix_, i)[i] + damping * weights_[at];
      // What is held, or isn't determined by anything, stays where it is.
      const bool is_free = column[i] > vanished * before && !is_held(at);
      const double inverse = is_free ? 1.0 / std::sqrt(column[i]) : 0.0;
      column[i] = inverse;
      for (int k = i + 1; k < own.height; ++k) column[k] *= inverse;
      for (int next = i + 1; next < last; ++next)
        HXL3_add_scaled(own.column(factor_, next) + next, -column[next], column + next, own.height - next);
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
  for (int sum = size_; sum < size_ + sum_count_; ++sum) solution_[place_[sum]] = 0.0;
  substitute_forward();
  for (auto own = blocks_.rbegin(); own != blocks_.rend(); ++own) {
    const int later = own->later_size();
    for (int i = 0; i < later; ++i) later_part_[i] = solution_[later_[own->first_later + i]];
    double* const x = solution_.data() + own->first;
    for (int i = own->size - 1; i >= 0; --i) {
      const double* column = own->column(factor_, i);
      const double known = HXL3_dot(column + i + 1, x + i + 1, own->size - i - 1) +
                           HXL3_dot(column + own->size, later_part_.data(), later);
      x[i] = (x[i] - known) * column[i];
    }
  }
  for (int column = 0; column < size_; ++column) step[column] = solution_[place_[column]];
}

void HXL3_normal_equations::substitute_forward() {
  for (const block& own : blocks_) {
    const int later = own.later_size();
    std::fill_n(later_part_.begin(), later, 0.0);
    double* const x = solution_.data() + own.first;
    for (int i = 0; i < own.size; ++i) {
      const double* column = own.column(factor_, i);
      x[i] *= column[i];
      HXL3_add_scaled(x + i + 1, -x[i], column + i + 1, own.size - i - 1);
      HXL3_add_scaled(later_part_.data(), x[i], column + own.size, later);
    }
    for (int i = 0; i < later; ++i) solution_[later_[own.first_later + i]] -= later_part_[i];
  }
}

bool HXL3_normal_equations::determine_all() const {
  constexpr double clearly = 1e-4, hardly_any = 1e-9;
  return std::ranges::all_of(blocks_, [&](const block& own) {
    for (int i = 0; i < own.size; ++i) {
      const double before = own.column(matrix_, i)[i], inverse = own.column(factor_, i)[i];
      if (!(damping_ < hardly_any * before && inverse > 0.0 && clearly * before * inverse * inverse < 1.0))
        return false;
    }
    return true;
  });
}

std::optional<int> HXL3_normal_equations::rank() {
  constexpr int large = 500;  // another way to find it takes too long
  constexpr double sound = 1e-10;
  double longest = 0.0;
  for (const block& own : blocks_)
    for (int i = 0; i < own.size; ++i) longest = std::max(longest, own.column(matrix_, i)[i]);
  // What no equation feels may still hold their rounding.
  const double negligible = longest * HXL3_angular_resolution() * HXL3_angular_resolution();
  for (const block& own : blocks_)
    for (int i = 0; i < own.size; ++i)
      if (double& before = own.column(matrix_, i)[i]; before <= negligible) before = 0.0;

  factorise(0.0);
  int rank = 0;
  double thinnest = 1.0, next_thinnest = 1.0;
  for (const block& own : blocks_)
    for (int i = 0; i < own.size; ++i) {
      const double root = 1.0 / own.column(factor_, i)[i];
      if (!std::isfinite(root)) continue;
      ++rank;
      const double share = root * root / own.column(matrix_, i)[i];
      // Thin pivots make the rounding larger in all that come after them, one after the other.
      if (share < std::max(sound, vanished / (thinnest * next_thinnest)) && size_ < large) return {};
      next_thinnest = std::min(next_thinnest, std::max(thinnest, share));
      thinnest = std::min(thinnest, share);
    }
  return rank - sum_count_;
}
