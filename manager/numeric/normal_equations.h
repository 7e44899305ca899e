#pragma once

#include <algorithm>
#include <optional>
#include <span>
#include <vector>

#include "numeric/subdiagram.h"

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
  explicit HXL3_normal_equations(const HXL3_subdiagram& system);

  // About as many as a factorisation takes.
  double products_a_step() const {
    const auto values = static_cast<double>(factor_.size());
    return values * values / std::max(1, size_);
  }

  // Takes over the equations as they were last evaluated.
  void read(const HXL3_subdiagram& system) { read(system.equations()); }
  // With the distances that are to be minimised, as if they had to vanish too.
  void read_with_goals(const HXL3_subdiagram& system) { read(system.all_equations()); }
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

  // Whether the last step was found from equations that leave nothing open: then nor do those close by. Of
  // each squared column, at least such a part has to be independent of the others.
  bool determine_all_unknowns(double least_part = 1e-4) const;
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
    int term_count = 0;          // that begin with it
    std::size_t start;           // of its values
    std::size_t update;          // where what it changes later waits

    int later_size() const { return height - size; }
    std::size_t end_of_update() const { return update + std::size_t(later_size()) * later_size(); }
    auto* column(auto& values, int i) const { return values.data() + start + std::size_t(i) * height; }
  };
  // The equations of a row, or a piece of a long one, as the system lists them.
  struct source {
    int equation, equation_count;
    int piece;           // of a long one
    int listed_count;    // columns as the equation lists them
    int width;           // each once, in the order of elimination
    std::size_t target;  // where its derivatives begin
  };
  // The same where it enters the matrix: with the first block that has one of its columns, right before that
  // is eliminated.
  struct term {
    int equation_count, width, stretch_count;
  };
  // Columns of one body, by their rows in that block.
  struct stretch {
    int row, size;
  };
  struct term_place {
    const term* next;
    const stretch* stretches;
    const double* derivatives;
  };

  void order_columns(const HXL3_subdiagram& system);
  void find_rows_of(const block& before, const block& next, const std::vector<int>& later);
  void find_terms(const HXL3_subdiagram& system);
  void add_term(const block& own, const source& from, const int* places, std::span<const char> begins);
  bool is_held(int column) const { return column < size_ && held_[column]; }
  void read(std::span<const HXL3_subdiagram::equation> equations);
  static void merge(const HXL3_subdiagram::equation& from, const source& as, const int* to, double* merged);
  void factorise(double damping);  // and takes the solution through L
  void form(const block& own, term_place& from, double* update);
  void take_over(const block& before, const block& own, double* update);
  void eliminate(const block& own, double damping);
  template <int count>
  void eliminate_columns(const block& own, int first, double damping);
  void leave_out(double negligible);  // columns with such diagonals
  void start_solution(std::span<const double> gradient);
  void substitute_forward(const block& own);  // by L alone, one block after the other
  void substitute_back(std::span<double> step);

  int size_;                         // columns of the system
  double damping_ = 0.0;             // of the last time
  int sum_count_;                    // behind them, of long equations
  std::pmr::vector<int> place_;      // of each column in the order of elimination
  std::pmr::vector<int> column_at_;  // that place
  std::pmr::vector<block> blocks_;
  std::pmr::vector<int> before_;
  std::pmr::vector<int> later_;        // rows of each block below its own, by their places
  std::pmr::vector<int> row_in_next_;  // of each of these: its row in the block that it leads on to
  std::pmr::vector<source> sources_;
  std::pmr::vector<int> merged_at_;  // of each listed column: where its derivative is added to
  std::pmr::vector<int> places_;     // of the columns of each source
  std::pmr::vector<term> terms_;     // in the order of the blocks, as what belongs to them
  std::pmr::vector<stretch> stretches_;
  std::span<double> derivatives_;
  std::vector<char> held_;
  std::vector<double> weights_;
  std::pmr::vector<double> diagonal_;  // of the matrix, by columns
  std::span<double> factor_;           // L, but 1 / x in place of its diagonal
  std::span<double> updates_;          // that wait for the block that takes them over
  std::pmr::vector<double> gradient_;
  std::pmr::vector<double> solution_;
  std::pmr::vector<double> part_;  // of the solution: the rows of one block
};
