/*
 * Factorises a sparse symmetric matrix as the product of a triangle and its transpose, by dense
 * steps on fronts, and solves equations with it. The constructor lays out the fronts and the
 * places of their update matrices once. Then each front is cleared, takes in the update matrices
 * of its children, and is eliminated, which leaves an update matrix for its parent. So children
 * come before parents, there and in the forward substitution, while the back substitution runs the
 * other way. Both substitutions work in place on solution_, which is in the order of elimination.
 */
#include "numeric/multifrontal_factor.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "foundation/dense_kernels.h"
#include "numeric/elimination_order.h"
#include "numeric/symmetric_update.h"

// --- The structure ---

HXL3_multifrontal_factor::HXL3_multifrontal_factor(const std::vector<HXL3_supernode>& order,
                                                   std::pmr::polymorphic_allocator<> memory)
    : position_of_(memory),
      column_at_(memory),
      fronts_(memory),
      children_(memory),
      border_(memory),
      row_in_parent_(memory),
      solution_(memory),
      front_part_(memory) {
  std::size_t count = 0;
  for (const HXL3_supernode& each : order) count += each.columns.size();
  position_of_.resize(count);
  column_at_.resize(count);
  solution_.resize(count);

  int first = 0, most_rows = 0;
  std::size_t entry_count = 0, updates_end = 0;
  std::vector<int> waiting;  // fronts whose parents come later
  for (const HXL3_supernode& each : order) {
    const int size = static_cast<int>(each.columns.size()), border = static_cast<int>(each.border.size());
    const std::size_t end = waiting.empty() ? 0 : fronts_[waiting.back()].end_of_update();
    front& made = fronts_.emplace_back(front{.first = first,
                                             .size = size,
                                             .height = size + border,
                                             .first_border = static_cast<int>(border_.size()),
                                             .first_child = static_cast<int>(children_.size()),
                                             .child_count = each.child_count,
                                             .start = entry_count,
                                             .update = end});
    // The children are the last fronts that wait, so the order has to list every subtree right
    // before its root. The update matrices of waiting fronts stand in ascending order. So after
    // this loop, made.update is the start of the first child's, the lowest of them.
    for (int i = 0; i < each.child_count; ++i) {
      const front& child = fronts_[waiting.back()];
      find_rows_in_parent(child, made, each.border);
      made.update = child.update;
      children_.push_back(waiting.back());
      waiting.pop_back();
    }
    // The update matrix stands before those of its children where there is room, else behind them.
    const std::size_t free = waiting.empty() ? 0 : fronts_[waiting.back()].end_of_update();
    // In a chain of fronts, let the first have a border of 3: it takes entries 0 to 8. The second,
    // with a border of 2, has no room before that and starts at 9. For the third, with a border of
    // 3, the 9 entries before 9 are free again, so it starts at 0.
    made.update = made.update - free >= std::size_t(border) * border ? free : end;
    waiting.push_back(static_cast<int>(fronts_.size()) - 1);
    border_.insert(border_.end(), each.border.begin(), each.border.end());
    // The new rows get their values when the parent takes this front from the waiting ones.
    row_in_parent_.resize(border_.size());
    for (const int column : each.columns) {
      column_at_[first] = column;
      position_of_[column] = first++;
    }
    // Columns are stored at full height, with the unused part above the diagonal, so that they
    // follow each other at a fixed distance.
    entry_count += std::size_t(size) * made.height;
    updates_end = std::max(updates_end, made.end_of_update());
    most_rows = std::max(most_rows, made.height);
  }
  // Not filled with zeros, which takes as long as a walk over all of it.
  factor_ = {memory.allocate_object<double>(entry_count), entry_count};
  updates_ = {memory.allocate_object<double>(updates_end), updates_end};
  front_part_.resize(most_rows);
}

// Both borders are in the order of elimination.
void HXL3_multifrontal_factor::find_rows_in_parent(const front& child, const front& parent,
                                                   const std::vector<int>& border) {
  auto row = border.begin();
  for (int i = child.first_border; i < child.first_border + child.border_size(); ++i) {
    const int position = border_[i];
    if (position < parent.first + parent.size) {
      row_in_parent_[i] = position - parent.first;
      continue;
    }
    // Goes on from the last hit, so that a child walks the border only once. The position must
    // occur there. With a parent of first 10, size 3 and border 15, 20, the child's border 11, 20
    // gets the rows 1 and 4.
    row = std::find(row, border.end(), position);
    row_in_parent_[i] = parent.size + static_cast<int>(row - border.begin());
  }
}

// The position must belong to the front. For one that is missing from the border, the search would
// give the row of the next greater one.
int HXL3_multifrontal_factor::row_of(const front& own, int position) const {
  if (position < own.first + own.size) return position - own.first;
  const auto border = border_.begin() + own.first_border;
  return own.size + static_cast<int>(std::lower_bound(border, border + own.border_size(), position) - border);
}

// --- The factorisation ---

void HXL3_multifrontal_factor::clear(const front& own) {
  // Has to precede add_children, which only adds. The place of the update matrix may still hold
  // that of a front further down, but never one of its own children, which are yet to be read.
  std::fill_n(values_of(own, 0), std::size_t(own.size) * own.height, 0.0);
  std::fill_n(updates_.data() + own.update, own.end_of_update() - own.update, 0.0);
}

void HXL3_multifrontal_factor::add_children(const front& own) {
  for (int c = 0; c < own.child_count; ++c) {
    const front& child = fronts_[children_[own.first_child + c]];
    const int size = child.border_size();
    const int* row = row_in_parent_.data() + child.first_border;
    const double* from = updates_.data() + child.update;
    for (int i = 0; i < size; ++i, from += size) {
      double* to = column_of(own, row[i]).entries;
      // Only the triangle from the diagonal on. Rows ascend with k, so the sums stay in that
      // triangle of the parent, too.
      for (int k = i; k < size; ++k) to[row[k]] += from[k];
    }
  }
}

namespace {

// The triangle of some columns, from the diagonal on. Returns the inverse roots of their pivots.
template <int count>
std::array<double, count> eliminate_triangle(double* columns, int height, const double* least_pivots) {
  std::array<double, count> inverse_roots;
  double* column = columns;
  for (int i = 0; i < count; ++i, column += height) {
    // A pivot that isn't above its bound gets 0. This clears its column, so that it changes no
    // later one, and its unknown becomes 0 in the solution.
    const double inverse = column[i] > least_pivots[i] ? 1.0 / std::sqrt(column[i]) : 0.0;
    // The diagonal keeps the inverse root, such as 0.5 for a pivot of 4, so that the substitutions
    // multiply instead of dividing.
    column[i] = inverse_roots[i] = inverse;
    for (int k = i + 1; k < count; ++k) column[k] *= inverse;
    double* later = column + height;
    for (int next = i + 1; next < count; ++next, later += height)
      for (int k = next; k < count; ++k) later[k] -= column[next] * column[k];
  }
  return inverse_roots;
}

// The rows below it. Compilers take several at once where the inner loop is unrolled.
template <int count>
void eliminate_rows(double* columns, int height, int first, const std::array<double, count>& inverse_roots) {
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
      values[i] *= inverse_roots[i];
      columns[i * height + row] = values[i];
    }
  }
}

template <int count>
void eliminate_columns(double* columns, int height, int first, const double* least_pivots) {
  // The triangle is an argument, so it is finished before the rows read it.
  eliminate_rows<count>(columns, height, first,
                        eliminate_triangle<count>(columns + first, height, least_pivots));
}

}  // namespace

void HXL3_multifrontal_factor::eliminate(const front& own, std::span<const double> least_pivots) {
  constexpr int at_once = 4;  // columns
  const std::size_t height = own.height, border = own.border_size();
  // Six columns are done as four and then two. Each block first subtracts the products of all
  // columns before it in the front, and only then is eliminated itself.
  for (int first = 0; first < own.size; first += at_once) {
    const int last = std::min(first + at_once, own.size);
    double* const columns = values_of(own, first);
    HXL3_symmetric_update{
        columns + first, height, own.height - first, last - first, values_of(own, 0) + first, height, first}
        .subtract();
    // The bounds are in the order of elimination, not in that of the matrix columns.
    const double* const least = least_pivots.data() + own.first + first;
    switch (last - first) {
      case 4: eliminate_columns<4>(columns, own.height, first, least); break;
      case 3: eliminate_columns<3>(columns, own.height, first, least); break;
      case 2: eliminate_columns<2>(columns, own.height, first, least); break;
      default: eliminate_columns<1>(columns, own.height, first, least);
    }
  }
  // What the finished columns contribute to the border. The parent adds it in add_children.
  HXL3_symmetric_update{updates_.data() + own.update, border, own.border_size(), own.border_size(),
                        values_of(own, 0) + own.size, height, own.size}
      .subtract();
}

// --- The solution ---

void HXL3_multifrontal_factor::substitute_forward(const front& own) {
  double* const x = front_part_.data();
  double* const solution = solution_.data() + own.first;
  // The border part starts at zero, since it only collects changes for later positions.
  std::fill(std::copy_n(solution, own.size, x), x + own.height, 0.0);
  for (int i = 0; i < own.size; ++i) {
    const double* column = values_of(own, i);
    x[i] *= column[i];
    HXL3_add_scaled(x + i + 1, -x[i], column + i + 1, own.height - i - 1);
  }
  std::copy_n(x, own.size, solution);
  // Added rather than stored, as several fronts may contribute to the same position.
  for (int i = 0; i < own.border_size(); ++i) solution_[border_[own.first_border + i]] += x[own.size + i];
}

std::span<const double> HXL3_multifrontal_factor::substitute_back() {
  double* const x = front_part_.data();
  // Parents come first, so that the values at the border are final when a front reads them.
  for (auto own = fronts_.rbegin(); own != fronts_.rend(); ++own) {
    double* const solution = solution_.data() + own->first;
    std::copy_n(solution, own->size, x);
    for (int i = 0; i < own->border_size(); ++i) x[own->size + i] = solution_[border_[own->first_border + i]];
    for (int i = own->size - 1; i >= 0; --i) {
      const double* column = values_of(*own, i);
      x[i] = (x[i] - HXL3_dot(column + i + 1, x + i + 1, own->height - i - 1)) * column[i];
    }
    std::copy_n(x, own->size, solution);
  }
  return solution_;
}
