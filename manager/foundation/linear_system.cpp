#include "foundation/linear_system.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "foundation/dense_kernels.h"
#include "foundation/globals.h"

// What isn't a number fails every comparison, so the solvers ask whether a pivot is large enough, never
// whether it is too small.

bool HXL3_LINEAR_SYSTEM_1x1::solve() {
  if (!(std::abs(a[0]) >= HXL3_singular)) return false;
  x[0] = -b[0] / a[0];
  return true;
}

bool HXL3_LINEAR_SYSTEM_2x2::solve() {
  const double determinant = a[0] * a[3] - a[1] * a[2];
  const double scale0 = std::max(std::abs(a[0]), std::abs(a[1]));
  const double scale1 = std::max(std::abs(a[2]), std::abs(a[3]));
  const bool is_negligible = std::max(scale0, scale1) < HXL3_singular;
  if (is_negligible || !(std::abs(determinant) > HXL3_singular * scale0 * scale1)) return false;
  const double x0 = (a[1] * b[1] - b[0] * a[3]) / determinant;
  x[1] = (b[0] * a[2] - a[0] * b[1]) / determinant;
  x[0] = x0;
  return true;
}

namespace {

// Hands out a solution, unless something in the system was not a number: that spreads to every later result.
bool deliver(const double* solution, int size, double* x) {
  if (!std::all_of(solution, solution + size, [](double value) { return std::isfinite(value); }))
    return false;
  std::copy(solution, solution + size, x);
  return true;
}

}  // namespace

bool HXL3_LINEAR_SYSTEM_nxn::solve() {
  if (!copy_rows() || !eliminate()) return false;
  substitute_back();
  return deliver(solution.data(), n, x);
}

// False when a row is zero beside the others.
bool HXL3_LINEAR_SYSTEM_nxn::copy_rows() {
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
bool HXL3_LINEAR_SYSTEM_nxn::eliminate() {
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

void HXL3_LINEAR_SYSTEM_nxn::substitute_back() {
  double* const y = solution.data();
  for (int i = n - 1; i >= 0; --i) {
    const double* const row = rows[i].element;
    y[i] = (row[n] - HXL3_dot(row + i + 1, y + i + 1, n - i - 1)) / row[i];
  }
}

std::unique_ptr<HXL3_LINEAR_SYSTEM> HXL3_new_linear_system(int order) {
  if (order == 1) return std::make_unique<HXL3_LINEAR_SYSTEM_1x1>();
  if (order == 2) return std::make_unique<HXL3_LINEAR_SYSTEM_2x2>();
  return std::make_unique<HXL3_LINEAR_SYSTEM_nxn>(order);
}

namespace {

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
  HXL3_LINEAR_SYSTEM_nxn system(rows);
  system.set(a, b, x);
  return system.solve();
}
