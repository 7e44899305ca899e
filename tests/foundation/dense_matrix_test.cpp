/*
 * Checks products and transposes of random matrices through algebraic identities, so no expected
 * values have to be stored.
 */
#include "foundation/dense_matrix.h"

#include <gtest/gtest.h>

#include "support/random_matrix.h"

TEST(dense_matrix, multiplies_and_transposes) {
  // Three different sizes, so that swapped rows and columns can't go unnoticed.
  const HXL3_dense_matrix a = random_matrix(4, 7), b = random_matrix(7, 5);
  const HXL3_dense_vector v = random_vector(5);
  EXPECT_LT(((a * b) * v - a * (b * v)).squared_norm(), 1e-28);
  EXPECT_LT(largest_magnitude((a * b).transpose() - b.transpose() * a.transpose()), 1e-14);
}
