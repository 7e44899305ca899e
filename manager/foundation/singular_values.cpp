#include "foundation/singular_values.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "foundation/dense_kernels.h"
#include "foundation/globals.h"

// The method of Golub and Reinsch (Numerische Mathematik 14, 1970): Householder reflections make the matrix
// bidiagonal, with the diagonal d and the superdiagonal e, and QR sweeps with implicit shifts make e vanish.
// The matrix is transposed, so that its columns are contiguous in memory.

double HXL3_hypot(double a, double b) {
  a = std::abs(a);
  b = std::abs(b);
  const double larger = std::max(a, b);
  if (larger == 0) return 0;
  const double ratio = std::min(a, b) / larger;
  return larger * std::sqrt(1 + ratio * ratio);
}

namespace {

constexpr int most_sweeps = 30;  // for each singular value, on average; two or three are usual

struct plane_rotation {
  double cosine = 1;
  double sine = 0;
};

// The Givens rotation that takes (x, y) to the first axis. x becomes the length.
plane_rotation rotate_onto_axis(double& x, double y) {
  const double length = HXL3_hypot(x, y);
  if (length == 0) return {};
  const plane_rotation rotation{x / length, y / length};
  x = length;
  return rotation;
}

void apply(const plane_rotation& rotation, double& x, double& y) {
  const double old_x = x;
  x = rotation.cosine * old_x + rotation.sine * y;
  y = rotation.cosine * y - rotation.sine * old_x;
}

// Rotation k acts on rows k and k + 1. All rotations are applied to a strip of `width` columns in one pass,
// so that the row shared by two rotations stays in registers.
template <int width>
void rotate_strip(double* row, int stride, const plane_rotation* rotations, int count) {
  double shared[width];
  std::copy(row, row + width, shared);
  for (int k = 0; k < count; ++k, row += stride) {
    const auto [cosine, sine] = rotations[k];
    for (int i = 0; i < width; ++i) {
      const double next = row[stride + i];
      row[i] = cosine * shared[i] + sine * next;
      shared[i] = cosine * next - sine * shared[i];
    }
  }
  std::copy(shared, shared + width, row);
}

void rotate_rows(HXL3_dense_matrix& m, int first_row, const plane_rotation* rotations, int count) {
  double* const row = m.row(first_row);
  int column = 0;
  for (; column + 8 <= m.cols(); column += 8) rotate_strip<8>(row + column, m.cols(), rotations, count);
  for (; column + 2 <= m.cols(); column += 2) rotate_strip<2>(row + column, m.cols(), rotations, count);
  if (column < m.cols()) rotate_strip<1>(row + column, m.cols(), rotations, count);
}

// Row k holds, from element k on, the vector of reflection k. Replaces them by the rows of the orthogonal
// matrix that is the product of all reflections.
void expand_reflections(HXL3_dense_matrix& m) {
  for (int k = m.rows() - 1; k >= 0; --k) {
    double* const v = m.row(k) + k;
    const int size = m.cols() - k;
    for (int i = k + 1; i < m.rows(); ++i) HXL3_reflect(m.row(i) + k, v, size);
    const double first = v[0];
    for (int i = 0; i < size; ++i) v[i] *= -first;
    v[0] += 1;
    std::fill(m.row(k), v, 0.0);
  }
}

// The smaller singular value of the triangle (a b; 0 c).
double smaller_singular_value(double a, double b, double c) {
  a = std::abs(a);
  c = std::abs(c);
  return 2 * a * (c / (HXL3_hypot(a + c, b) + HXL3_hypot(a - c, b)));
}

class decomposer {
 public:
  // The left vectors start as the transposed matrix.
  decomposer(HXL3_svd& result, bool asks_for_vectors)
      : d(result.values),
        left(result.left),
        right(result.right),
        with_vectors(asks_for_vectors),
        e(d.size()),
        left_rotations(d.size()),
        right_rotations(d.size()) {}

  bool run() {
    bidiagonalise();
    double largest = 0, sum = 0;
    for (int k = 0; k < d.size(); ++k) {
      const double magnitude = std::abs(d.at(k)) + std::abs(e.at(k));
      largest = std::max(largest, magnitude);
      sum += magnitude;
    }
    if (!std::isfinite(sum)) return false;
    negligible = largest * HXL3_singular;
    if (with_vectors) {
      expand_reflections(left);
      expand_reflections(right);
    }
    if (!diagonalise()) return false;
    order();
    return true;
  }

 private:
  void bidiagonalise();
  bool diagonalise();
  void sweep(int first, int last);
  double shift(int first, int last) const;
  void order();

  HXL3_dense_vector& d;
  HXL3_dense_matrix& left;
  HXL3_dense_matrix& right;
  const bool with_vectors;
  HXL3_dense_vector e;  // e[k] is right of d[k]; the last one is 0
  double negligible = 0;
  std::vector<plane_rotation> left_rotations, right_rotations;
};

// Reflection k from the left clears column k below the diagonal, and the one from the right clears row k
// beyond the superdiagonal. The vectors of the reflections are kept in `left` and `right`.
void decomposer::bidiagonalise() {
  const int cols = left.rows(), rows = left.cols();
  HXL3_dense_vector product(rows);
  for (int k = 0; k < cols; ++k) {
    double* const column = left.row(k) + k;
    d.at(k) = HXL3_make_reflection(column, rows - k);
    for (int j = k + 1; j < cols; ++j) HXL3_reflect(left.row(j) + k, column, rows - k);
    if (k + 1 == cols) break;

    double* const v = right.row(k + 1);
    for (int j = k + 1; j < cols; ++j) v[j] = left.at(j, k);
    e.at(k) = HXL3_make_reflection(v + k + 1, cols - k - 1);
    const int rest = rows - k - 1;
    product.clear();
    for (int j = k + 1; j < cols; ++j) HXL3_add_scaled(product.data(), v[j], left.row(j) + k + 1, rest);
    for (int j = k + 1; j < cols; ++j) HXL3_add_scaled(left.row(j) + k + 1, -v[j], product.data(), rest);
  }
}

// Deflation: sweeps over the last block without a zero in e, until it is a single value.
bool decomposer::diagonalise() {
  int sweeps_left = most_sweeps * d.size();
  for (int last = d.size() - 1; last > 0;) {
    int first = last;
    while (first > 0 && std::abs(e.at(first - 1)) > negligible) --first;
    if (first == last)
      --last;
    else if (sweeps_left-- > 0)
      sweep(first, last);
    else
      return false;
  }
  return true;
}

// The smaller singular value of the last 2 x 2 block. Where the diagonal has a zero, a shift of 0 is exact,
// and the sweep brings this singular value to the end.
double decomposer::shift(int first, int last) const {
  for (int k = first; k <= last; ++k)
    if (std::abs(d.at(k)) <= negligible) return 0;
  return smaller_singular_value(d.at(last - 1), e.at(last - 1), d.at(last));
}

// A QR step on B^T B - shift^2 for the block B. The first rotation leaves an element outside of the two
// diagonals, a bulge that the other rotations chase to the end (Golub and Van Loan, Matrix Computations,
// 8.6).
void decomposer::sweep(int first, int last) {
  double x = d.at(first), y = e.at(first);
  if (const double s = shift(first, last); s != 0) x = (std::abs(x) - s) * (std::copysign(1.0, x) + s / x);
  for (int k = first; k < last; ++k) {
    const plane_rotation from_right = rotate_onto_axis(x, y);
    if (k > first) e.at(k - 1) = x;
    apply(from_right, d.at(k), e.at(k));
    y = 0;
    apply(from_right, y, d.at(k + 1));

    const plane_rotation from_left = rotate_onto_axis(d.at(k), y);
    apply(from_left, e.at(k), d.at(k + 1));
    x = e.at(k);
    y = 0;
    if (k + 1 < last) apply(from_left, y, e.at(k + 1));

    right_rotations[k] = from_right;
    left_rotations[k] = from_left;
  }
  if (!with_vectors) return;
  rotate_rows(left, first, &left_rotations[first], last - first);
  rotate_rows(right, first, &right_rotations[first], last - first);
}

// Makes the values positive and sorts them, with their vectors.
void decomposer::order() {
  for (int k = 0; k < d.size(); ++k) {
    if (d.at(k) >= 0) continue;
    d.at(k) = -d.at(k);
    std::transform(left.row(k), left.row(k) + left.cols(), left.row(k), std::negate<>());
  }
  for (int k = 0; k < d.size(); ++k) {
    const int largest = static_cast<int>(std::max_element(d.begin() + k, d.end()) - d.begin());
    if (largest == k) continue;
    std::swap(d.at(k), d.at(largest));
    std::swap_ranges(left.row(k), left.row(k) + left.cols(), left.row(largest));
    std::swap_ranges(right.row(k), right.row(k) + right.cols(), right.row(largest));
  }
}

double longest_row(const HXL3_dense_matrix& m) {
  double longest = 0;
  for (int i = 0; i < m.rows(); ++i) longest = std::max(longest, HXL3_dot(m.row(i), m.row(i), m.cols()));
  return std::sqrt(longest);
}

// The number of values before the last gap. Relative to the longest row of the matrix, values below the
// angular resolution count as zero, and gaps between values above 1 don't count.
int rank_from_gaps(const HXL3_dense_vector& values, double row_length, double wide_gap) {
  const double negligible = HXL3_angular_resolution() * row_length;
  int rank = 1;
  for (int k = values.size() - 1; k >= 0; --k) {
    const double smaller = k + 1 < values.size() ? values.at(k + 1) : 0;
    if (smaller >= row_length) break;
    if (smaller < negligible || values.at(k) > wide_gap * smaller) rank = k + 1;
  }
  return rank;
}

}  // namespace

bool HXL3_svd_decompose(const HXL3_dense_matrix& m, HXL3_svd& svd, bool with_vectors) {
  if (m.rows() < m.cols()) {
    const bool is_done = HXL3_svd_decompose(m.transpose(), svd, with_vectors);
    std::swap(svd.left, svd.right);
    return is_done;
  }
  svd = {HXL3_dense_vector(m.cols()), m.transpose(), HXL3_dense_matrix(m.cols(), m.cols())};
  return decomposer(svd, with_vectors).run();
}

HXL3_dense_vector HXL3_svd_back_substitute(const HXL3_svd& svd, const HXL3_dense_vector& b) {
  HXL3_dense_vector x(svd.right.cols());
  for (int k = 0; k < svd.values.size(); ++k) {
    if (svd.values.at(k) == 0) continue;
    const double coordinate = -HXL3_dot(svd.left.row(k), b.data(), b.size()) / svd.values.at(k);
    HXL3_add_scaled(x.data(), coordinate, svd.right.row(k), x.size());
  }
  return x;
}

int HXL3_svd_rank_analysis(const HXL3_dense_matrix& m) {
  const double row_length = longest_row(m);
  if (row_length < HXL3_singular) return 0;

  HXL3_svd svd;
  constexpr bool with_vectors = false;
  constexpr double for_few = 100.0;  // two values have a single gap, which has to be clearer
  if (!HXL3_svd_decompose(m, svd, with_vectors)) return 0;
  return rank_from_gaps(svd.values, row_length, m.cols() < 3 ? for_few * HXL3_wide_gap : HXL3_wide_gap);
}
