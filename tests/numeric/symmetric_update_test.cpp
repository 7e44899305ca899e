/*
 * Runs the subtraction for sizes 1 to 21, with all columns or at most 3, and compares the target
 * from the diagonal down with a plain loop; rows from size on and columns from "columns" on must
 * stay 1.
 */
#include "numeric/symmetric_update.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

namespace {

// However many entries are computed at once.
TEST(symmetric_update, subtracts_products_of_rows_from_the_diagonal_on) {
  constexpr int count = 5, most = 21;
  for (int size = 1; size <= most; ++size)
    for (const int columns : {size, std::min(size, 3)}) {
      const int height = size + 2;
      std::vector<double> rows(count * height), target(size * height, 1.0);
      // Whole numbers from -3 to 3 keep the sums exact, so the comparison below needs no
      // tolerance.
      for (int i = 0; i < count * height; ++i) rows[i] = i % 7 - 3;
      HXL3_symmetric_update{target.data(), std::size_t(height), size, columns,
                            rows.data(),   std::size_t(height), count}
          .subtract();
      for (int column = 0; column < size; ++column)
        for (int row = column; row < height; ++row) {
          double product = 0.0;
          if (row < size && column < columns)
            for (int i = 0; i < count; ++i) product += rows[i * height + row] * rows[i * height + column];
          EXPECT_EQ(target[column * height + row], 1.0 - product) << size << ": " << row << ", " << column;
        }
    }
}

}  // namespace
