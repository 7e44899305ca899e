#pragma once

#include <algorithm>

#include "numeric/subdiagram.h"

// An equation between hundreds of numbers would tie each of them to all others. So it is cut into pieces that
// tie a few each, and hand their sum on to the next one. These sums are columns as well, behind those of the
// system. As they can be anything, least squares lead to the same place.

// In columns as the equation lists them.
inline constexpr int HXL3_piece_size = 20;

// 1 where it isn't long. Between two pieces there is a sum.
inline int HXL3_piece_count(const HXL3_subdiagram::equation& equation) {
  constexpr int most = 100;
  const int count = static_cast<int>(equation.columns.size());
  return count <= most || equation.row->equation_count() > 1
             ? 1
             : (count + HXL3_piece_size - 1) / HXL3_piece_size;
}

inline int HXL3_sum_count(const HXL3_subdiagram& system) {
  int count = 0;
  for (const HXL3_subdiagram::equation& each : system.all_equations()) count += HXL3_piece_count(each) - 1;
  return count;
}

// Of columns or derivatives.
inline auto HXL3_piece(auto values, int number) {
  const auto first = std::size_t(number) * HXL3_piece_size;
  return values.subspan(first, std::min<std::size_t>(HXL3_piece_size, values.size() - first));
}
