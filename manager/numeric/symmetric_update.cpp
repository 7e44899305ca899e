/*
 * Subtracts the products of the rows of R from a matrix that is stored column by column. The
 * target is cut into tiles of up to four columns and eight rows. For each tile, a kernel first
 * adds up the products over all columns of R, then changes the target once. Which kernel does it
 * is decided by the processor at run time.
 */
#include "numeric/symmetric_update.h"

#include <cstring>

namespace {

// Each sum is added up in the same order, however many the processor takes at once. So results are the same
// everywhere.

struct one_by_one {
  static constexpr int most_rows = 4;

  template <int rows, int columns>
  static void subtract(const HXL3_symmetric_update& of, int row, int column) {
    double sums[columns][rows] = {};
    // The entry at row r and column k needs rows r and k of R, so both pointers go through R in
    // step.
    const double *left = of.rows + row, *right = of.rows + column;
    for (int i = 0; i < of.count; ++i, left += of.height, right += of.height)
      for (int k = 0; k < columns; ++k)
        for (int r = 0; r < rows; ++r) sums[k][r] += left[r] * right[k];
    double* target = of.target + column * of.target_height + row;
    for (int k = 0; k < columns; ++k, target += of.target_height)
      for (int r = 0; r < rows; ++r) target[r] -= sums[k][r];
  }
};

#ifdef __x86_64__
struct four_at_once {
  static constexpr int most_rows = 8;

  // AVX2 alone brings no fused multiply-add, whose single rounding could give other results than
  // one_by_one.
  template <int rows, int columns>
  [[gnu::target("avx2")]] static void subtract(const HXL3_symmetric_update& of, int row, int column) {
    if constexpr (rows < width) {
      return one_by_one::subtract<rows, columns>(of, row, column);
    } else {
      typedef double numbers __attribute__((vector_size(width * sizeof(double))));
      constexpr int parts = rows / width;
      numbers sums[columns][parts] = {}, some[parts];
      const double *left = of.rows + row, *right = of.rows + column;
      for (int i = 0; i < of.count; ++i, left += of.height, right += of.height) {
        // Copied, because the columns needn't be aligned as the vector type demands.
        for (int r = 0; r < parts; ++r) std::memcpy(&some[r], left + width * r, sizeof(numbers));
        for (int k = 0; k < columns; ++k)
          for (int r = 0; r < parts; ++r) sums[k][r] += some[r] * right[k];
      }
      double* target = of.target + column * of.target_height + row;
      for (int k = 0; k < columns; ++k, target += of.target_height)
        for (int r = 0; r < parts; ++r) {
          std::memcpy(&some[r], target + width * r, sizeof(numbers));
          some[r] -= sums[k][r];
          std::memcpy(target + width * r, &some[r], sizeof(numbers));
        }
    }
  }

 private:
  static constexpr int width = 4;
};
#endif

template <typename Kernel, int columns>
[[gnu::always_inline]] inline void subtract_columns(const HXL3_symmetric_update& of, int column) {
  // The odd rows come first. They may reach above the diagonal, which isn't read.
  const int beyond = (column - of.size) & 3;
  // Starting higher leaves a multiple of four rows. With size 10 and column 4, beyond is 2, so
  // rows 2 to 9 make one tile of eight. At column 0 there is no room above, so it starts at 0.
  int row = column - (beyond <= column ? beyond : 0);
  for (; row + Kernel::most_rows <= of.size; row += Kernel::most_rows)
    Kernel::template subtract<Kernel::most_rows, columns>(of, row, column);
  if (Kernel::most_rows > 4 && row + 4 <= of.size) {
    Kernel::template subtract<4, columns>(of, row, column);
    row += 4;
  }
  // Rows are left over only where there was no room above: with size 10 and column 0, rows 8 and
  // 9.
  for (; row < of.size; ++row) Kernel::template subtract<1, columns>(of, row, column);
}

template <typename Kernel>
[[gnu::always_inline]] inline void subtract_all(const HXL3_symmetric_update& of) {
  constexpr int at_once = 4;
  int column = 0;
  for (; column + at_once <= of.columns; column += at_once) subtract_columns<Kernel, at_once>(of, column);
  for (; column < of.columns; ++column) subtract_columns<Kernel, 1>(of, column);
}

#ifdef __x86_64__
// The templates are forced inline so that their loops are compiled for AVX2 too, and the kernel
// can be inlined into them.
[[gnu::target("avx2")]] void subtract_four_at_once(const HXL3_symmetric_update& of) {
  subtract_all<four_at_once>(of);
}
// Asked once at start-up. Until then it is false, and a call takes the other kernel, with the same
// result.
const bool takes_four = __builtin_cpu_supports("avx2");
#endif

}  // namespace

void HXL3_symmetric_update::subtract() const {
  if (count == 0) return;
#ifdef __x86_64__
  if (takes_four) return subtract_four_at_once(*this);
#endif
  subtract_all<one_by_one>(*this);
}
