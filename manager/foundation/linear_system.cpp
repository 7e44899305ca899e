#include "foundation/linear_system.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "foundation/dense_kernels.h"
#include "foundation/globals.h"
#include "foundation/work_array.h"

// What isn't a number fails every comparison, so the solvers ask whether a pivot is large enough, never
// whether it is too small.

namespace {

// Hands out a solution, unless something in the system was not a number: that spreads to every later result.
bool deliver(const double* solution, int size, double* x) {
  if (!std::all_of(solution, solution + size, [](double value) { return std::isfinite(value); }))
    return false;
  std::copy(solution, solution + size, x);
  return true;
}

// A square system A x = -b.
class square_system {
 public:
  // A is given row by row; the arrays stay the caller's.
  square_system(int order, const double* matrix, const double* residual)
      : n(order), a(matrix), b(residual), elements(n * (n + 1)), rows(n), solution(n) {}
  bool solve(double* x);  // false, and x untouched, when the matrix is singular or not made of numbers

 private:
  static constexpr int inline_order = 10;
  static constexpr int inline_elements = inline_order * (inline_order + 1);

  // A row of A with the right-hand side as its last element, and the inverse of its largest element.
  struct scaled_row {
    double* element;
    double inverse_scale;
  };

  bool copy_rows();
  bool eliminate();
  void substitute_back();  // into the solution

  const int n;
  const double* const a;
  const double* const b;
  HXL3_work_array<double, inline_elements> elements;
  HXL3_work_array<scaled_row, inline_order> rows;
  HXL3_work_array<double, inline_order> solution;
};

bool square_system::solve(double* x) {
  if (!copy_rows() || !eliminate()) return false;
  substitute_back();
  return deliver(solution.data(), n, x);
}

// False when a row is zero beside the others.
bool square_system::copy_rows() {
  double largest = 0;
  for (int i = 0; i < n; ++i) {
    double* const row = elements.data() + i * (n + 1);
    double scale = 0;
    for (int j = 0; j < n; ++j) {
      row[j] = a[i * n + j];
      scale = std::max(scale, std::abs(row[j]));
    }
    row[n] = -b[i];
    rows[i] = {row, 1 / scale};
    largest = std::max(largest, scale);
  }
  return largest >= HXL3_singular &&
         std::all_of(rows.data(), rows.data() + n, [largest](const scaled_row& row) {
           return row.inverse_scale * largest * HXL3_singular < 1;
         });
}

// Gaussian elimination. The pivot of a column is its largest element in proportion to the element's row.
bool square_system::eliminate() {
  for (int k = 0; k < n; ++k) {
    int pivot = -1;
    double best = HXL3_singular;
    for (int i = k; i < n; ++i) {
      const double candidate = std::abs(rows[i].element[k]) * rows[i].inverse_scale;
      if (candidate > best) {
        best = candidate;
        pivot = i;
      }
    }
    if (pivot < 0) return false;
    std::swap(rows[k], rows[pivot]);
    const double* const pivot_row = rows[k].element;
    for (int i = k + 1; i < n; ++i) {
      double* const row = rows[i].element;
      HXL3_add_scaled(row + k + 1, -row[k] / pivot_row[k], pivot_row + k + 1, n - k);
    }
  }
  return true;
}

void square_system::substitute_back() {
  double* const y = solution.data();
  for (int i = n - 1; i >= 0; --i) {
    const double* const row = rows[i].element;
    y[i] = (row[n] - HXL3_dot(row + i + 1, y + i + 1, n - i - 1)) / row[i];
  }
}

// Reflections from the right make A lower triangular: A = L Q, and x = -Q^T L^-1 b (Golub and Van Loan,
// Matrix Computations, 5.6). That avoids A A^T, whose condition is the square of A's, but a row counts as
// dependent where it would make A A^T singular.
bool solve_underdetermined(int rows, int cols, const double* a, const double* b, double* x) {
  HXL3_work_array<double, 128> work((rows + 1) * cols + rows);
  double* const q = work.data();
  double* const solution = q + rows * cols;
  double* const squared_length = solution + cols;
  std::copy(a, a + rows * cols, q);
  for (int k = 0; k < rows; ++k) squared_length[k] = HXL3_dot(a + k * cols, a + k * cols, cols);
  const double negligible =
      *std::max_element(squared_length, squared_length + rows) * HXL3_singular * HXL3_singular;

  std::fill(solution, solution + cols, 0.0);
  for (int k = 0; k < rows; ++k) {
    double* const row = q + k * cols;
    const double corner = HXL3_make_reflection(row + k, cols - k);
    if (!(squared_length[k] > negligible && corner * corner > HXL3_singular * squared_length[k]))
      return false;
    for (int i = k + 1; i < rows; ++i) HXL3_reflect(q + i * cols + k, row + k, cols - k);
    solution[k] = (-b[k] - HXL3_dot(row, solution, k)) / corner;
  }
  for (int k = rows - 1; k >= 0; --k) HXL3_reflect(solution + k, q + k * cols + k, cols - k);
  return deliver(solution, cols, x);
}

}  // namespace

bool HXL3_solve_min_norm(int rows, int cols, const double* a, const double* b, double* x) {
  if (rows == 0 || rows > cols) return false;
  if (rows < cols) return solve_underdetermined(rows, cols, a, b, x);
  return square_system(rows, a, b).solve(x);
}
