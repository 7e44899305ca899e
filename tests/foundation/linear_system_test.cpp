/*
 * Runs HXL3_solve_min_norm under the convention a * x + b = 0, so b has the opposite sign from the
 * usual a * x = b. Random systems pass through shortest_solution(), which demands success, and are
 * judged by their residual or by orthogonality. Small matrices written out by rows either have the
 * solution 1, 1, 1 or must be refused.
 */
#include "foundation/linear_system.h"

#include <gtest/gtest.h>

#include <limits>
#include <vector>

#include "support/random_matrix.h"

namespace {

constexpr double not_a_number = std::numeric_limits<double>::quiet_NaN();

HXL3_dense_vector shortest_solution(const HXL3_dense_matrix& a, const HXL3_dense_vector& b) {
  HXL3_dense_vector x(a.cols());
  EXPECT_TRUE(HXL3_solve_min_norm(a.rows(), a.cols(), a.data(), b.data(), x.data()));
  return x;
}

}  // namespace

TEST(linear_system, takes_the_residual_to_zero) {
  for (const int order : {1, 2, 3, 4, 10, 11, 60}) {
    const HXL3_dense_matrix a = random_matrix(order, order);
    const HXL3_dense_vector b = random_vector(order);
    EXPECT_LT((a * shortest_solution(a, b) + b).squared_norm(), 1e-24) << order;
  }
}

TEST(linear_system, a_pivot_is_large_in_its_own_row) {
  // The first row has the largest first element, but beside its others that is almost nothing.
  const double a[] = {10, 1e10, 0, 1, 1, 0, 0, 0, 1}, b[] = {-10 - 1e10, -2, -1};
  // Relative to the largest element of its row, the 10 counts for 1e-9 and the 1 below it for 1.
  // With the 10 as pivot, an error of 1e-16 in x[1] would be multiplied by 1e10 / 10 and shift
  // x[0] by 1e-7.
  double x[3];
  ASSERT_TRUE(HXL3_solve_min_norm(3, 3, a, b, x));
  for (const double coordinate : x) EXPECT_NEAR(coordinate, 1, 1e-15);
}

TEST(linear_system, the_shortest_solution_has_no_part_that_the_equations_ignore) {
  for (const int rows : {1, 2, 5, 30}) {
    const HXL3_dense_matrix a = random_matrix(rows, rows + 3);
    const HXL3_dense_vector b = random_vector(rows), any = random_vector(rows + 3);
    const HXL3_dense_vector x = shortest_solution(a, b);
    EXPECT_LT((a * x + b).squared_norm(), 1e-26);
    // The solver returns y with a * y + a * any = 0, so any + y is a vector that a takes to zero.
    // The shortest x is perpendicular to each such vector, as a part along it would add length
    // without changing a * x.
    const HXL3_dense_vector ignored = any + shortest_solution(a, a * any);
    EXPECT_NEAR(dot(x, ignored), 0, 1e-13);
  }
}

TEST(linear_system, nearly_dependent_equations_cost_no_accuracy) {
  // The rows differ by 1e-6 in one element, so rounding errors near 1e-16 can grow about a million
  // times, to 1e-10. The bound of 1e-9 leaves room for little more than that.
  const double a[] = {1, 1, 1, 1, 1, 1 + 1e-6}, b[] = {-3, -3 - 1e-6};
  double x[3];
  ASSERT_TRUE(HXL3_solve_min_norm(2, 3, a, b, x));
  for (const double coordinate : x) EXPECT_NEAR(coordinate, 1, 1e-9);
}

TEST(linear_system, a_singular_system_leaves_the_solution_alone) {
  struct {
    const char* name;
    int rows, cols;
    // Elements by rows. The 1e-16 must count as zero although nothing larger stands beside it,
    // while the rows of size 1e8, one 7 times the other, may leave a remainder near 1e-8 that must
    // count as zero too.
    std::vector<double> a;
  } const cases[] = {
      {"nothing", 0, 0, {}},
      {"nothing asked", 0, 2, {}},
      {"zero", 1, 1, {1e-16}},
      {"not a number", 1, 1, {not_a_number}},
      {"proportional rows", 2, 2, {1, 2, 2, 4}},
      {"proportional rows but for rounding", 2, 2, {1e8 / 3, 1e8 / 7, 7e8 / 3, 1e8}},
      {"a number missing", 2, 2, {1, not_a_number, 0, 1}},
      {"an empty row", 3, 3, {1, 2, 3, 0, 0, 0, 4, 5, 7}},
      {"a row that follows from two others", 3, 3, {1, 2, 3, 4, 5, 6, 5, 7, 9}},
      {"a number missing in the last column", 3, 3, {1, 0, not_a_number, 0, 1, 0, 0, 0, 1}},
      {"infinite", 3, 3, {std::numeric_limits<double>::infinity(), 0, 0, 0, 1, 0, 0, 0, 1}},
      {"equal rows", 2, 3, {1, 2, 3, 1, 2, 3}},
      {"zero row", 2, 3, {1, 2, 3, 0, 0, 0}},
      {"a number missing in a wide matrix", 1, 2, {1, not_a_number}},
      {"more equations than unknowns", 2, 1, {1, 2}},
  };
  for (const auto& [name, rows, cols, a] : cases) {
    const double b[] = {1, 1, 1};
    // The 7 is a mark: a solver that writes part of a result before it finds the system singular
    // would overwrite it.
    double x[] = {7, 7, 7};
    EXPECT_FALSE(HXL3_solve_min_norm(rows, cols, a.data(), b, x)) << name;
    for (const double coordinate : x) EXPECT_EQ(coordinate, 7) << name;
  }
}
