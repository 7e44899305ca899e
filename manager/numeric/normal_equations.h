#pragma once

#include <algorithm>
#include <optional>
#include <span>
#include <vector>

#include "numeric/equation_system.h"

// Steps of least squares: the x that minimises |J x + f|² + damping |x|², from the derivatives J and the
// residuals f of a system, by a factorisation of its normal matrix. All columns are lengths and damped alike
// (Levenberg 1944), unless they are given other weights. Near a singular solution some are hardly felt, and
// if these were damped less, the steps would go astray along them.
//
// Few bodies of a group touch each other, so most of the matrix is zero, and stays zero if the columns are
// eliminated in a good order. That order and the places that fill up are found out once, at construction;
// after it nothing allocates. It lies in the memory of the system.
class HXL3_normal_equations {
 public:
  explicit HXL3_normal_equations(const HXL3_equation_system& system);

  // About as many as a factorisation takes.
  double products_a_step() const {
    const auto values = static_cast<double>(matrix_.size());
    return values * values / std::max(1, size_);
  }

  // Takes over the equations as they were last evaluated.
  void read(const HXL3_equation_system& system) { read(system.equations()); }
  // With the distances that are to be minimised, as if they had to vanish too.
  void read_all(const HXL3_equation_system& system) { read(system.all_equations()); }
  // The derivative of half the squared residuals, in the order of the columns.
  std::span<const double> gradient() const { return gradient_; }

  // Answers the part of the minimum that is due to the damping.
  double solve(double damping, std::span<double> step);
  // The same for another gradient, with the matrix and damping of the last time.
  void solve_again(std::span<const double> gradient, std::span<double> step);
  // The columns that aren't moved.
  std::vector<char>& held() { return held_; }
  // In the damping; 1 at first. Where the equations leave a choice, what weighs more moves less.
  std::span<double> weights() { return weights_; }

  // How many of the equations are independent; nothing when that can't be told for sure from here.
  std::optional<int> rank();

 private:
  // Columns that are eliminated together. Their rows are stored next to each other, without the places that
  // stay zero: first what they share with the blocks before them, then their own triangle.
  struct block {
    int first;  // column
    int size;
    int shared_size = 0;
    std::vector<int> shared = {};  // the blocks that they share places with
    int first_offset = 0;          // of these
    std::size_t start = 0;         // of their values

    auto* row(auto& values, int i) const {
      return values.data() + start + std::size_t(i) * (shared_size + size);
    }
  };
  // Columns that the rows of two blocks have in common. The last ones lead on into the triangle of the
  // earlier block.
  struct run {
    int left;
    int right;
    int size;
  };
  // Adds the products of one derivative of an equation with those of a body or place to a row of the matrix,
  // up to the diagonal.
  struct product {
    int left;
    int right;  // the first of them
    int size;
    int target;
  };

  void order_columns(const HXL3_equation_system& system);
  void store_rows();
  void find_runs(const block& rows, const block& cols, int offset);
  void find_products(const HXL3_equation_system& system);
  void read(std::span<const HXL3_equation_system::equation> equations);
  void clear();
  void factorise(double damping);
  void substitute_forward();  // the solution by L alone

  int size_;
  std::vector<int> place_;      // of each column in the order of elimination
  std::vector<int> column_at_;  // that place
  std::vector<block> blocks_;
  std::vector<int> offsets_;     // in the rows of each block, of what it shares with those before it
  std::vector<run> runs_;        // of each pair of blocks that share places, one after the other
  std::vector<int> run_counts_;  // of each pair
  std::pmr::vector<product> products_;
  std::vector<int> product_counts_;  // of each row of the system
  std::vector<char> held_;
  std::vector<double> weights_;
  std::pmr::vector<double> matrix_;
  std::pmr::vector<double> factor_;  // L, but 1 / x in place of its diagonal
  std::vector<double> gradient_;
  std::vector<double> solution_;
};
