#pragma once

#include <cstddef>

// Subtracts from a part of a symmetric matrix, column by column from its diagonal on, the products of the
// rows with each other: what eliminated columns change in later ones. That is most of the work of a
// factorisation. Above the diagonal it leaves anything.
struct HXL3_symmetric_update {
  double* target;  // with the diagonal of its first column
  std::size_t target_height;
  int size, columns;  // of the target: it ends with its last row, and may have fewer columns
  const double* rows;
  std::size_t height;  // from column to column
  int count;           // of columns that these rows have

  void subtract() const;
};
