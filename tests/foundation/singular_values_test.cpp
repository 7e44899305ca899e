/*
 * Checks the singular value decomposition by multiplying its factors together again and by testing
 * their vectors for orthonormality. The rank analysis gets matrices with chosen singular values,
 * which diagonal() lays out and rotated() hides behind an orthogonal factor. The singular vectors
 * are the rows of left and right, so a product with the values needs left transposed.
 */
#include "foundation/singular_values.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>

#include "support/current_system.h"
#include "support/random_matrix.h"

namespace {

class singular_values : public testing::Test, protected current_system {};

HXL3_dense_matrix diagonal(const std::vector<double>& values) {
  const int size = static_cast<int>(values.size());
  HXL3_dense_matrix result(size, size);
  for (int i = 0; i < size; ++i) result.at(i, i) = values[i];
  return result;
}

// An orthogonal transformation keeps the singular values.
HXL3_dense_matrix rotated(const HXL3_dense_matrix& m) {
  HXL3_svd frame;
  // The left vectors of a random square matrix serve as the orthogonal factor. For an empty list
  // of values this is a matrix of 0 by 0, whose decomposition must succeed as well.
  EXPECT_TRUE(HXL3_svd_decompose(random_matrix(m.cols(), m.cols()), frame));
  return m * frame.left;
}

// The products of the rows with each other form the identity if the rows are orthonormal. The
// result is the largest deviation of an element from it.
double distance_from_orthonormal(const HXL3_dense_matrix& rows) {
  const HXL3_dense_matrix identity = diagonal(std::vector<double>(rows.rows(), 1.0));
  return largest_magnitude(rows * rows.transpose() - identity);
}

}  // namespace

TEST_F(singular_values, reproduce_the_matrix) {
  for (const int cols : {1, 2, 3, 5, 12, 40})
    for (const int more_rows : {0, 3, -cols / 2})
      for (const int empty_columns : {0, 1, cols / 2}) {
        // Half the columns fewer rows still leaves at least one: 1 column gives 1 row, since -1 /
        // 2 is 0, and 3 columns give 2 rows.
        HXL3_dense_matrix m = random_matrix(cols + more_rows, cols);
        // Leading zero columns lower the rank. With one column and one of them empty, the whole
        // matrix is zero.
        for (int i = 0; i < m.rows(); ++i) std::fill_n(m.row(i), empty_columns, 0.0);
        // Two equal rows make the rows dependent. Row 3 exists from four rows on.
        if (m.rows() > 3) std::copy_n(m.row(3), cols, m.row(0));
        HXL3_svd svd;
        ASSERT_TRUE(HXL3_svd_decompose(m, svd));
        EXPECT_TRUE(std::is_sorted(svd.values.begin(), svd.values.end(), std::greater<>()));
        // The values are in descending order, so the last one stands for all of them.
        EXPECT_GE(svd.values.at(svd.values.size() - 1), 0);
        EXPECT_LT(distance_from_orthonormal(svd.left), 3e-14);
        EXPECT_LT(distance_from_orthonormal(svd.right), 3e-14);
        const HXL3_dense_matrix product =
            svd.left.transpose() * diagonal({svd.values.begin(), svd.values.end()}) * svd.right;
        EXPECT_LT(largest_magnitude(product - m), 3e-14) << cols << " " << more_rows << " " << empty_columns;
      }
}

TEST_F(singular_values, of_equal_rows_have_orthonormal_vectors) {
  HXL3_dense_matrix m(20, 20);
  for (int i = 0; i < m.rows(); ++i) std::copy_n(random_matrix(1, 20).data(), 20, m.row(i));
  HXL3_svd svd;
  ASSERT_TRUE(HXL3_svd_decompose(m, svd));
  EXPECT_LT(distance_from_orthonormal(svd.left), 3e-14);
  EXPECT_LT(distance_from_orthonormal(svd.right), 3e-14);
}

TEST_F(singular_values, of_a_bidiagonal_matrix_are_found) {
  // The diagonal is zero, so all eigenvalues are zero too, yet 99 singular values are 1 and one is
  // 0. A look at the diagonal alone would give the wrong rank.
  HXL3_dense_matrix chain(100, 100);  // only the superdiagonal
  for (int i = 0; i + 1 < chain.rows(); ++i) chain.at(i, i + 1) = 1;
  EXPECT_EQ(HXL3_svd_rank_analysis(chain), 99);
}

TEST_F(singular_values, need_finite_elements) {
  HXL3_svd svd;
  HXL3_dense_matrix m = random_matrix(4, 4);
  for (const double bad :
       {std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::infinity()}) {
    m.at(2, 3) = bad;
    EXPECT_FALSE(HXL3_svd_decompose(m, svd));
    EXPECT_EQ(HXL3_svd_rank_analysis(m), 0);
  }
}

TEST_F(singular_values, give_the_rank) {
  struct {
    std::vector<double> values;
    int rank;
  } const cases[] = {
      {{1, 1e-12}, 1}, {{3, 2, 1}, 3}, {{1, 0, 2, 0}, 2}, {{1, 0.01, 1, 1e-9}, 3}, {{1, 1e-4, 1e-5, 1e-5}, 1},
      {{0, 0, 0}, 0},  {{}, 0},
  };
  // The rank depends on the ratio to the largest value and not on the unit: 0.01 beside 1 counts
  // and 1e-4 does not, but a largest value of 1e-4 does.
  for (const auto& [values, rank] : cases)
    for (const double unit : {1e-4, 1.0, 1e4}) {
      std::vector<double> scaled;
      for (const double value : values) scaled.push_back(unit * value);
      EXPECT_EQ(HXL3_svd_rank_analysis(rotated(diagonal(scaled))), rank);
    }
}

TEST(hypot, neither_overflows_nor_divides_by_zero) {
  // The square of 3e200 exceeds the range of double, so the larger number has to be taken out
  // first, and this division must not happen when both are 0.
  EXPECT_EQ(HXL3_hypot(3, -4), 5);
  EXPECT_EQ(HXL3_hypot(0, 0), 0);
  EXPECT_DOUBLE_EQ(HXL3_hypot(3e200, 4e200), 5e200);
}
