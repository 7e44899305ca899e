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
//
// Block by block, columns are eliminated that have nearly the same rows. What they change in later ones waits
// as a dense triangle until the next block takes it over (the multifrontal method of Duff and Reid 1983).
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
  std::span<double> weights() { return std::span(weights_).first(size_); }

  // Whether the last step was found from equations that leave nothing open: then nor do those close by.
  bool determine_all() const;
  // How many of the equations are independent; nothing when that can't be told for sure from here.
  std::optional<int> rank();

 private:
  // Columns that are eliminated together, with all rows of L in which they aren't zero: first their own, then
  // those of later blocks. Each column lies in one piece.
  struct block {
    int first;  // column, by its place
    int size;
    int height;
    int first_later;             // of its rows below, in later_
    int first_before, n_before;  // blocks that lead on to it, in before_
    std::size_t start;           // of its values
    // Where what it changes later waits, and where there is room to work that out.
    std::size_t update, free;

    int later_size() const { return height - size; }
    std::size_t end_of_update() const { return update + std::size_t(later_size()) * later_size(); }
    auto* column(auto& values, int i) const { return values.data() + start + std::size_t(i) * height; }
  };
  // Adds the products of an equation's derivatives for one body with those for another one, or itself, to as
  // many columns of the matrix. What that leaves above the diagonal isn't read.
  struct product {
    int left, columns;  // the first of them, and how many
    int right, rows;
    int target, height;
  };

  void order_columns(const HXL3_equation_system& system);
  void find_rows_of(const block& before, const block& next, const std::vector<int>& later);
  void find_products(const HXL3_equation_system& system);
  std::span<const double> derivatives_in_pieces(const HXL3_equation_system::equation& equation, int count);
  bool is_held(int column) const { return column < size_ && held_[column]; }
  void read(std::span<const HXL3_equation_system::equation> equations);
  void clear();
  void factorise(double damping);
  void take_over(const block& before, const block& own, double* update);
  void eliminate(const block& own, double damping);
  void substitute_forward();  // the solution by L alone

  int size_;                    // columns of the system
  double damping_ = 0.0;        // of the last time
  int sum_count_;               // behind them, of long equations
  std::vector<int> place_;      // of each column in the order of elimination
  std::vector<int> column_at_;  // that place
  std::vector<block> blocks_;
  std::vector<int> before_;
  std::vector<int> later_;        // rows of each block below its own, by their places
  std::vector<int> row_in_next_;  // of each of these: its row in the block that it leads on to
  std::pmr::vector<product> products_;
  std::vector<int> product_counts_;  // of each row of the system
  std::vector<char> held_;
  std::vector<double> weights_;
  std::pmr::vector<double> matrix_;
  std::pmr::vector<double> factor_;   // L, but 1 / x in place of its diagonal
  std::pmr::vector<double> updates_;  // that wait for the block that takes them over
  std::vector<double> gradient_;
  std::vector<double> solution_;
  std::vector<double> later_part_;  // of the solution
  std::vector<double> in_pieces_;   // the derivatives of a long equation
};
