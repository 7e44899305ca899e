#include "numeric/normal_equations.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>

#include "foundation/dense_kernels.h"
#include "numeric/elimination_order.h"
#include "numeric/index_sets.h"
#include "numeric/long_equations.h"
#include "numeric/symmetric_update.h"

namespace {

// Not filled with zeros first, which takes as long as a walk over all of it.
std::span<double> room_for(std::size_t count, const HXL3_subdiagram& system) {
  return {system.memory().allocate_object<double>(count), count};
}

}  // namespace

HXL3_normal_equations::HXL3_normal_equations(const HXL3_subdiagram& system)
    : size_(system.unknown_count()),
      sum_count_(HXL3_sum_count(system)),
      place_(size_ + sum_count_, system.memory()),
      column_at_(size_ + sum_count_, system.memory()),
      blocks_(system.memory()),
      before_(system.memory()),
      later_(system.memory()),
      row_in_next_(system.memory()),
      sources_(system.memory()),
      merged_at_(system.memory()),
      places_(system.memory()),
      terms_(system.memory()),
      stretches_(system.memory()),
      held_(size_),
      weights_(size_, 1.0),
      diagonal_(size_ + sum_count_, system.memory()),
      gradient_(size_, system.memory()),
      solution_(size_ + sum_count_, system.memory()),
      part_(system.memory()) {
  weights_.resize(size_ + sum_count_);  // sums aren't damped
  order_columns(system);
  find_terms(system);
}

// --- The matrix ---

void HXL3_normal_equations::order_columns(const HXL3_subdiagram& system) {
  int first = 0;
  std::size_t size = 0, most_updates = 0;
  int most_rows = 0;
  std::vector<int> waiting;  // blocks whose update isn't taken over yet
  for (const HXL3_elimination_block& each : HXL3_elimination_order(system)) {
    const int width = static_cast<int>(each.columns.size()), later = static_cast<int>(each.later.size());
    std::size_t end = waiting.empty() ? 0 : blocks_[waiting.back()].end_of_update();
    block& made = blocks_.emplace_back();
    made = {.first = first,
            .size = width,
            .height = width + later,
            .first_later = static_cast<int>(later_.size()),
            .first_before = static_cast<int>(before_.size()),
            .n_before = each.n_before,
            .start = size,
            .update = end};
    for (int i = 0; i < each.n_before; ++i) {
      const block& before = blocks_[waiting.back()];
      find_rows_of(before, made, each.later);
      made.update = before.update;
      before_.push_back(waiting.back());
      waiting.pop_back();
    }
    // In front of those that it takes over where there is room, else behind them.
    const std::size_t free = waiting.empty() ? 0 : blocks_[waiting.back()].end_of_update();
    const std::size_t needed = std::size_t(later) * later;
    made.update = made.update - free >= needed ? free : end;
    waiting.push_back(static_cast<int>(blocks_.size()) - 1);
    later_.insert(later_.end(), each.later.begin(), each.later.end());
    row_in_next_.resize(later_.size());
    for (const int column : each.columns) {
      column_at_[first] = column;
      place_[column] = first++;
    }
    size += std::size_t(width) * made.height;
    most_updates = std::max(most_updates, made.end_of_update());
    most_rows = std::max(most_rows, made.height);
  }
  factor_ = room_for(size, system);
  updates_ = room_for(most_updates, system);
  part_.resize(most_rows);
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

namespace {

constexpr int whole = -1;

}  // namespace

void HXL3_normal_equations::find_terms(const HXL3_subdiagram& system) {
  std::pmr::vector<int> block_of(size_ + sum_count_, system.memory());
  for (std::size_t i = 0; i < blocks_.size(); ++i)
    std::fill_n(block_of.begin() + blocks_[i].first, blocks_[i].size, static_cast<int>(i));
  std::pmr::vector<char> begins(size_ + sum_count_, system.memory());  // a body, by places
  for (const int column : system.column_blocks()) begins[place_[column]] = true;
  for (int sum = size_; sum < size_ + sum_count_; ++sum) begins[place_[sum]] = true;

  const std::span<const HXL3_subdiagram::equation> equations = system.all_equations();
  std::size_t listed_count = 0;
  for (const HXL3_subdiagram::equation& each : equations) listed_count += each.columns.size();
  sources_.reserve(equations.size());
  merged_at_.reserve(listed_count + 2 * sum_count_);
  places_.reserve(listed_count + 2 * sum_count_);
  std::pmr::vector<std::size_t> first_places(system.memory());  // of each source
  first_places.reserve(equations.size());
  std::pmr::vector<int> places(system.memory());
  places.reserve(12);  // those of two bodies
  int next_sum = size_;
  for (int i = 0; i < std::ssize(equations); i += equations[i].row->equation_count()) {
    const int pieces = HXL3_piece_count(equations[i]);
    for (int piece = 0; piece < pieces; ++piece) {
      places.clear();
      for (const int column : pieces > 1 ? HXL3_piece(equations[i].columns, piece) : equations[i].columns)
        places.push_back(place_[column]);
      if (piece > 0) places.push_back(place_[next_sum++]);
      if (piece + 1 < pieces) places.push_back(place_[next_sum]);
      if (places.empty()) continue;
      first_places.push_back(places_.size());
      const auto first = places_.insert(places_.end(), places.begin(), places.end());
      if (std::ranges::adjacent_find(places, std::greater_equal()) != places.end()) {
        std::sort(first, places_.end());
        places_.erase(std::unique(first, places_.end()), places_.end());
      }
      for (const int place : places)
        merged_at_.push_back(static_cast<int>(std::find(first, places_.end(), place) - first));
      sources_.push_back({i, equations[i].row->equation_count(), pieces > 1 ? piece : whole,
                          static_cast<int>(places.size()), static_cast<int>(places_.end() - first), 0});
    }
  }

  const HXL3_index_sets by_block =
      HXL3_index_sets::by_keys(static_cast<int>(blocks_.size()), static_cast<int>(sources_.size()),
                               [&](int i) { return std::array{block_of[places_[first_places[i]]]}; });
  terms_.reserve(sources_.size());
  stretches_.reserve(2 * sources_.size());
  std::size_t next = 0;
  for (std::size_t i = 0; i < blocks_.size(); ++i)
    for (const int k : by_block[static_cast<int>(i)]) {
      source& from = sources_[k];
      from.target = next;
      next += std::size_t(from.equation_count) * from.width;
      ++blocks_[i].term_count;
      add_term(blocks_[i], from, &places_[first_places[k]], begins);
    }
  derivatives_ = room_for(next, system);
}

void HXL3_normal_equations::add_term(const block& own, const source& from, const int* places,
                                     std::span<const char> begins) {
  terms_.push_back({from.equation_count, from.width, 0});
  const auto later = later_.begin() + own.first_later;
  const auto row_of = [&](int place) {
    if (place < own.first + own.size) return place - own.first;
    return own.size + static_cast<int>(std::lower_bound(later, later + own.later_size(), place) - later);
  };
  for (int i = 0; i < from.width; ++i)
    if (i > 0 && !begins[places[i]] && places[i] == places[i - 1] + 1) {
      ++stretches_.back().size;
    } else {
      stretches_.push_back({row_of(places[i]), 1});
      ++terms_.back().stretch_count;
    }
}

void HXL3_normal_equations::read(std::span<const HXL3_subdiagram::equation> equations) {
  std::ranges::fill(gradient_, 0.0);
  std::ranges::fill(diagonal_, 0.0);
  const int *to = merged_at_.data(), *places = places_.data();
  for (const source& each : sources_) {
    double* merged = &derivatives_[each.target];
    if (each.equation >= std::ssize(equations)) {  // a distance to be minimised: these come last
      std::fill_n(merged, each.equation_count * each.width, 0.0);
      continue;
    }
    for (int i = 0; i < each.equation_count; ++i, merged += each.width) {
      const HXL3_subdiagram::equation& from = equations[each.equation + i];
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
      if (each.piece <= 0) from.add_to(gradient_, from.residual);
      std::fill_n(merged, each.width, 0.0);
      merge(from, each, to, merged);
      for (int k = 0; k < each.width; ++k) diagonal_[column_at_[places[k]]] += merged[k] * merged[k];
    }
    to += each.listed_count;
    places += each.width;
  }
}

// Where a column stands twice, or the equation is long. All errors of its pieces together count as much as
// that of the equation.
void HXL3_normal_equations::merge(const HXL3_subdiagram::equation& from, const source& as, const int* to,
                                  double* merged) {
  if (as.piece == whole) {
    for (const double derivative : from.derivatives) merged[*to++] += derivative;
    return;
  }
  const int count = HXL3_piece_count(from);
  const double weight = std::sqrt(count);
  for (const double derivative : HXL3_piece(from.derivatives, as.piece)) merged[*to++] += weight * derivative;
  if (as.piece > 0) merged[*to++] += weight;
  if (as.piece + 1 < count) merged[*to] -= weight;
}

// --- L Lᵀ = JᵀJ + damping, block by block ---

namespace {

// Below this share of what it was, nothing is left of a pivot but rounding.
constexpr double vanished = 1e-13;

constexpr int at_once = 4;  // columns

// With a size that the compiler knows, all factors stay in registers.
template <int size>
void add_triangle(double* target, std::size_t height, const double* values) {
  double factors[size];
  std::copy_n(values, size, factors);
  for (int i = 0; i < size; ++i, target += height)
    for (int k = i; k < size; ++k) target[k] += factors[i] * factors[k];
}
template <int size>
void add_square(double* target, std::size_t height, const double* left, const double* right) {
  double columns[size], rows[size];
  std::copy_n(left, size, columns);
  std::copy_n(right, size, rows);
  for (int i = 0; i < size; ++i, target += height)
    for (int k = 0; k < size; ++k) target[k] += columns[i] * rows[k];
}

void add_products(double* target, std::size_t height, const double* left, int columns, const double* right,
                  int rows) {
  if (left == right && rows == 3) return add_triangle<3>(target, height, left);
  if (left == right && rows == 6) return add_triangle<6>(target, height, left);
  if (columns == 3 && rows == 3) return add_square<3>(target, height, left, right);
  if (columns == 6 && rows == 6) return add_square<6>(target, height, left, right);
  for (int i = 0; i < columns; ++i, target += height) HXL3_add_scaled(target, left[i], right, rows);
}

// Of some columns: their triangle from the diagonal on. Answers by what each of them is multiplied.
template <int count>
std::array<double, count> eliminate_triangle(double* columns, int height, auto is_free) {
  std::array<double, count> inverses;
  double* column = columns;
  for (int i = 0; i < count; ++i, column += height) {
    const double inverse = is_free(i, column[i]) ? 1.0 / std::sqrt(column[i]) : 0.0;
    column[i] = inverses[i] = inverse;
    for (int k = i + 1; k < count; ++k) column[k] *= inverse;
    double* later = column + height;
    for (int next = i + 1; next < count; ++next, later += height)
      for (int k = next; k < count; ++k) later[k] -= column[next] * column[k];
  }
  return inverses;
}

// The rows below it. Compilers take several at once where the loop inside is unrolled.
template <int count>
void eliminate_rows(double* columns, int height, int first, const std::array<double, count>& inverses) {
  double triangle[count][count];
  for (int i = 0; i < count; ++i)
    for (int k = i + 1; k < count; ++k) triangle[i][k] = columns[i * height + first + k];
#pragma GCC ivdep
  for (int row = first + count; row < height; ++row) {
    double values[count];
#pragma GCC unroll 4
    for (int i = 0; i < count; ++i) {
      values[i] = columns[i * height + row];
      for (int k = 0; k < i; ++k) values[i] -= triangle[k][i] * values[k];
      values[i] *= inverses[i];
      columns[i * height + row] = values[i];
    }
  }
}

}  // namespace

void HXL3_normal_equations::factorise(double damping) {
  damping_ = damping;
  term_place next{terms_.data(), stretches_.data(), derivatives_.data()};
  for (const block& own : blocks_) {
    const std::size_t later = own.later_size();
    double* const update = updates_.data() + own.update;
    std::fill_n(own.column(factor_, 0), std::size_t(own.size) * own.height, 0.0);
    std::fill_n(update, later * later, 0.0);
    form(own, next, update);
    for (int i = 0; i < own.size; ++i)
      own.column(factor_, i)[i] += damping * weights_[column_at_[own.first + i]];
    for (int i = 0; i < own.n_before; ++i) take_over(blocks_[before_[own.first_before + i]], own, update);
    eliminate(own, damping);
    HXL3_symmetric_update{update,
                          later,
                          own.later_size(),
                          own.later_size(),
                          own.column(factor_, 0) + own.size,
                          std::size_t(own.height),
                          own.size}
        .subtract();
    substitute_forward(own);  // while it is at hand
  }
}

// The products of the derivatives of each equation. What that leaves above the diagonal isn't read.
void HXL3_normal_equations::form(const block& own, term_place& from, double* update) {
  for (const term* const end = from.next + own.term_count; from.next != end; ++from.next) {
    const std::span stretches(from.stretches, from.next->stretch_count);
    for (int i = 0; i < from.next->equation_count; ++i) {
      const double* left = from.derivatives;
      for (auto column = stretches.begin(); column != stretches.end(); left += column++->size) {
        const bool is_own = column->row < own.size;
        const std::size_t height = is_own ? own.height : own.later_size();
        double* const target =
            is_own ? own.column(factor_, column->row) : update + (column->row - own.size) * height - own.size;
        const double* right = left;
        for (auto row = column; row != stretches.end(); right += row++->size)
          add_products(target + row->row, height, left, column->size, right, row->size);
      }
      from.derivatives += from.next->width;
    }
    from.stretches += stretches.size();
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
    HXL3_symmetric_update{own.column(factor_, first) + first,
                          std::size_t(own.height),
                          own.height - first,
                          last - first,
                          own.column(factor_, 0) + first,
                          std::size_t(own.height),
                          first}
        .subtract();
    switch (last - first) {
      case 4: eliminate_columns<4>(own, first, damping); break;
      case 3: eliminate_columns<3>(own, first, damping); break;
      case 2: eliminate_columns<2>(own, first, damping); break;
      default: eliminate_columns<1>(own, first, damping);
    }
  }
}

template <int count>
void HXL3_normal_equations::eliminate_columns(const block& own, int first, double damping) {
  // What is held, or isn't determined by anything, stays where it is.
  const auto is_free = [&](int i, double pivot) {
    const int at = column_at_[own.first + first + i];
    return pivot > vanished * (diagonal_[at] + damping * weights_[at]) && !is_held(at);
  };
  double* const columns = own.column(factor_, first);
  eliminate_rows<count>(columns, own.height, first,
                        eliminate_triangle<count>(columns + first, own.height, is_free));
}

double HXL3_normal_equations::solve(double damping, std::span<double> step) {
  start_solution(gradient_);
  factorise(damping);
  substitute_back(step);
  double damped = 0.0;
  for (int column = 0; column < size_; ++column) damped += weights_[column] * step[column] * step[column];
  return damping * damped;
}

void HXL3_normal_equations::solve_again(std::span<const double> gradient, std::span<double> step) {
  start_solution(gradient);
  for (const block& own : blocks_) substitute_forward(own);
  substitute_back(step);
}

void HXL3_normal_equations::start_solution(std::span<const double> gradient) {
  for (int column = 0; column < size_; ++column) solution_[place_[column]] = -gradient[column];
  for (int sum = size_; sum < size_ + sum_count_; ++sum) solution_[place_[sum]] = 0.0;
}

void HXL3_normal_equations::substitute_forward(const block& own) {
  double* const x = part_.data();
  double* const solution = solution_.data() + own.first;
  std::fill(std::copy_n(solution, own.size, x), x + own.height, 0.0);
  for (int i = 0; i < own.size; ++i) {
    const double* column = own.column(factor_, i);
    x[i] *= column[i];
    HXL3_add_scaled(x + i + 1, -x[i], column + i + 1, own.height - i - 1);
  }
  std::copy_n(x, own.size, solution);
  for (int i = own.size; i < own.height; ++i) solution_[later_[own.first_later + i - own.size]] += x[i];
}

void HXL3_normal_equations::substitute_back(std::span<double> step) {
  double* const x = part_.data();
  for (auto own = blocks_.rbegin(); own != blocks_.rend(); ++own) {
    double* const solution = solution_.data() + own->first;
    std::copy_n(solution, own->size, x);
    for (int i = own->size; i < own->height; ++i) x[i] = solution_[later_[own->first_later + i - own->size]];
    for (int i = own->size - 1; i >= 0; --i) {
      const double* column = own->column(factor_, i);
      x[i] = (x[i] - HXL3_dot(column + i + 1, x + i + 1, own->height - i - 1)) * column[i];
    }
    std::copy_n(x, own->size, solution);
  }
  for (int column = 0; column < size_; ++column) step[column] = solution_[place_[column]];
}

bool HXL3_normal_equations::determine_all_unknowns(double least_part) const {
  constexpr double hardly_any = 1e-9;
  return std::ranges::all_of(blocks_, [&](const block& own) {
    for (int i = 0; i < own.size; ++i) {
      const double before = diagonal_[column_at_[own.first + i]], inverse = own.column(factor_, i)[i];
      if (!(damping_ < hardly_any * before && inverse > 0.0 && least_part * before * inverse * inverse < 1.0))
        return false;
    }
    return true;
  });
}

// What no equation feels may still hold their rounding.
void HXL3_normal_equations::leave_out(double negligible) {
  const int* places = places_.data();
  for (const source& each : sources_) {
    double* derivative = &derivatives_[each.target];
    for (int i = 0; i < each.equation_count; ++i)
      for (int k = 0; k < each.width; ++k, ++derivative)
        if (diagonal_[column_at_[places[k]]] <= negligible) *derivative = 0.0;
    places += each.width;
  }
  for (double& each : diagonal_)
    if (each <= negligible) each = 0.0;
}

std::optional<int> HXL3_normal_equations::rank() {
  constexpr int large = 500;  // another way to find it takes too long
  constexpr double sound = 1e-10;
  double longest = 0.0;
  for (const double each : diagonal_) longest = std::max(longest, each);
  leave_out(longest * HXL3_angular_resolution() * HXL3_angular_resolution());

  factorise(0.0);
  int rank = 0;
  double thinnest = 1.0, next_thinnest = 1.0;
  for (const block& own : blocks_)
    for (int i = 0; i < own.size; ++i) {
      const double root = 1.0 / own.column(factor_, i)[i];
      if (!std::isfinite(root)) continue;
      ++rank;
      const double share = root * root / diagonal_[column_at_[own.first + i]];
      // Thin pivots make the rounding larger in all that come after them, one after the other.
      if (share < std::max(sound, vanished / (thinnest * next_thinnest)) && size_ < large) return {};
      next_thinnest = std::min(next_thinnest, std::max(thinnest, share));
      thinnest = std::min(thinnest, share);
    }
  return rank - sum_count_;
}
