#pragma once

#include <optional>
#include <span>
#include <vector>

#include "numeric/index_sets.h"
#include "numeric/multifrontal_factor.h"
#include "numeric/subdiagram.h"

// Damped linear least squares: the step x that minimises |J x + r|² + damping |x|², with the Jacobian J and
// the residuals r of a system, by a sparse Cholesky factorisation of JᵀJ + damping I.
//
// All unknowns are damped alike (Levenberg 1944), unless they have other weights. By the diagonal of JᵀJ
// (Marquardt 1963), an unknown that hardly any equation depends on would hardly be damped, and steps near a
// singular solution would go astray along it.
//
// After construction nothing allocates. The memory is that of the system.
class HXL3_normal_equations {
 public:
  explicit HXL3_normal_equations(const HXL3_subdiagram& system);

  // Roughly, of a factorisation.
  double products_a_step() const;

  // Reads the equations as they were last evaluated: without the goals of the system, or with them
  // (`all_equations`).
  void read(const HXL3_subdiagram& system) { read(system.equations()); }
  void read(std::span<const HXL3_subdiagram::equation> equations);
  std::span<const double> gradient() const { return gradient_; }  // of half the squared residuals

  // Returns the part of the minimum that is due to the damping.
  double solve(double damping, std::span<double> step);
  void factorise(double damping);
  // Solves for another gradient, with the last factorisation.
  void solve_again(std::span<const double> gradient, std::span<double> step);
  // Projects a vector to the null space of the equations. The last factorisation must have been slightly
  // damped.
  void project_to_null_space(std::span<double> vector);

  std::vector<char>& held() { return held_; }  // marks the unknowns that stay
  // The weights of the unknowns in the damping; 1 at first. Where the equations leave a choice, unknowns with
  // more weight move less.
  std::span<double> weights() { return std::span(weights_).first(size_); }

  // Whether the equations of the last factorisation clearly determine all unknowns, and so also at states
  // close by.
  bool determine_all_unknowns() const;
  // The number of independent equations. None if the factorisation leaves it in doubt.
  std::optional<int> rank();

 private:
  using front = HXL3_multifrontal_factor::front;

  // The equations of a row, or a piece of a stretched one: they have the same columns. They enter the matrix
  // with the first front that has one of these.
  struct jacobian_rows {
    int first_equation, count;
    int piece;         // or `whole`
    int listed_count;  // columns as the equations list them
    int width;         // different columns, in the order of elimination
    int first_run = 0, run_count = 0;
    std::size_t first_entry = 0;
  };
  // Adjacent columns of a body, by their rows in that front.
  struct run {
    int row, size;
  };

  void find_rows(const HXL3_subdiagram& system);
  void assign_to_fronts(const HXL3_subdiagram& system, std::span<const std::size_t> first_positions);
  static void merge(const HXL3_subdiagram::equation& from, const jacobian_rows& rows, const int* to,
                    double* merged);
  void add_products(const front& own, const jacobian_rows& rows);
  void set_right_side(std::span<const double> gradient);
  void read_solution(std::span<double> step);
  void leave_out(double negligible);

  int size_;           // unknowns
  int linking_count_;  // columns behind them, of stretched equations
  HXL3_multifrontal_factor factor_;
  std::pmr::vector<jacobian_rows> rows_;
  HXL3_index_sets rows_of_front_;
  std::pmr::vector<int> merged_at_;  // of each listed column: its place among the different ones
  std::pmr::vector<int> positions_;  // of the different columns of all rows
  std::pmr::vector<run> runs_;
  std::span<double> entries_;  // of the Jacobian, front by front
  std::vector<char> held_;
  std::vector<double> weights_;
  double damping_ = 0.0;                   // of the last factorisation
  std::pmr::vector<double> diagonal_;      // of JᵀJ, by columns
  std::pmr::vector<double> least_pivots_;  // by positions
  std::pmr::vector<double> gradient_;
};
