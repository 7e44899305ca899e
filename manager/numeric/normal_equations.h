#pragma once

#include <span>
#include <vector>

#include "numeric/equation_system.h"

// Steps of least squares: the x that minimises |J x + f|² + damping |x|², from the derivatives J and the
// residuals f of a system, by a factorisation of its normal matrix.
//
// Few bodies of a group touch each other, so most of the matrix is zero, and stays zero if the columns are
// eliminated in a good order. That order and the places that fill up are found out once, at construction;
// after it nothing allocates.
class HXL3_normal_equations {
 public:
  explicit HXL3_normal_equations(const HXL3_equation_system& system);

  // Takes over the equations as they were last evaluated.
  void read(const HXL3_equation_system& system);
  double largest_diagonal() const;
  // The derivative of half the squared residuals, in the order of the columns.
  std::span<const double> gradient() const { return gradient_; }

  // The damping must be positive, unless the equations determine every column.
  void solve(double damping, std::span<double> step);

 private:
  struct run {  // of columns that are next to each other
    int first;
    int size;
  };
  struct block {  // of columns that always stand together, such as those of a body
    int first;
    int size;
    std::vector<int> filled;  // the blocks before it that it shares places with
    std::vector<run> runs;    // their columns
  };
  // What a pair of blocks has in common before the first of the two.
  struct block_pair {
    int first_run;
    int run_count;
  };

  void order_blocks(const HXL3_equation_system& system);
  void append_runs(const std::vector<int>& blocks, std::vector<run>& runs) const;
  void factorise(double damping);
  // Takes from the matrix what the columns before these two blocks have eliminated.
  void reduce(const block& rows, const block& cols, std::span<const run> common);

  double* row(std::vector<double>& matrix, int i) const { return matrix.data() + std::size_t(i) * stride_; }

  int size_;
  int stride_;
  std::vector<int> place_;  // of each column in the order of elimination
  std::vector<block> blocks_;
  std::vector<block_pair> pairs_;
  std::vector<run> common_runs_;
  std::vector<double> matrix_;  // the lower half, row by row
  std::vector<double> factor_;
  std::vector<double> gradient_;
  std::vector<double> solution_;
};
