#include "foundation/dense_matrix.h"

#include <gtest/gtest.h>

#include <vector>

#include "support/random_matrix.h"

namespace {

std::vector<double> elements(const HXL3_dense_vector& v) { return {v.begin(), v.end()}; }
std::vector<double> elements(const HXL3_dense_matrix& m) {
  return {m.data(), m.data() + m.rows() * m.cols()};
}

HXL3_dense_vector vector(const std::vector<double>& values) {
  return {values.data(), static_cast<int>(values.size())};
}
HXL3_dense_matrix matrix(int rows, int cols, const std::vector<double>& values) {
  return {values.data(), rows, cols, cols};
}

}  // namespace

TEST(dense_vector, takes_only_what_fits) {
  HXL3_dense_vector v = vector({1, 2, 3});
  v.assign(vector({4, 5}));
  EXPECT_EQ(elements(v), (std::vector<double>{1, 2, 3}));
}

TEST(dense_matrix, takes_only_what_fits) {
  const HXL3_dense_matrix start = matrix(2, 3, {1, 2, 3, 4, 5, 6});
  const HXL3_dense_matrix block = matrix(2, 2, {10, 20, 30, 40});
  HXL3_dense_matrix m = start;
  m.assign(block);
  m += block;
  m -= block;
  m.add_block(block, 1, 0);
  m.add_block(block, 0, 2);
  EXPECT_EQ(elements(m), elements(start));
  m.add_block(block, 0, 1);
  EXPECT_EQ(elements(m), (std::vector<double>{1, 12, 23, 4, 35, 46}));
}

TEST(dense_matrix, multiplies_and_transposes) {
  const HXL3_dense_matrix a = random_matrix(4, 7), b = random_matrix(7, 5);
  const HXL3_dense_vector v = random_vector(5);
  EXPECT_LT(((a * b) * v - a * (b * v)).squared_norm(), 1e-28);
  EXPECT_LT(largest_magnitude((a * b).transpose() - b.transpose() * a.transpose()), 1e-14);
}
