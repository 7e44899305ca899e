#pragma once

#include <algorithm>

#include "numeric/subdiagram.h"

// An equation with hundreds of unknowns would fill the normal matrix. So it is cut into pieces with a few
// each, and a linking column between two pieces hands on the sum of the earlier ones (matrix stretching;
// Adlers and Björck 2000). The linking columns come after those of the system. They are free, so
// least squares find the same step.

// In columns as the equation lists them. Equations between 1,000 variables take a tenth of the time by such
// pieces.
inline constexpr int HXL3_piece_size = 20;

// 1 where the equation isn't stretched.
inline int HXL3_piece_count(const HXL3_subdiagram::equation& equation) {
  constexpr int most_columns = 100;  // of an equation in one piece, which has few enough entries
  const int count = static_cast<int>(equation.columns.size());
  return count <= most_columns || equation.row->equation_count() > 1
             ? 1
             : (count + HXL3_piece_size - 1) / HXL3_piece_size;
}

inline int HXL3_linking_column_count(const HXL3_subdiagram& system) {
  int count = 0;
  for (const HXL3_subdiagram::equation& each : system.all_equations()) count += HXL3_piece_count(each) - 1;
  return count;
}

// Of its columns or derivatives.
inline auto HXL3_piece(auto values, int number) {
  const auto first = std::size_t(number) * HXL3_piece_size;
  return values.subspan(first, std::min<std::size_t>(HXL3_piece_size, values.size() - first));
}
