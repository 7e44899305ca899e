#pragma once

#include <span>

#include "numeric/convergence.h"
#include "numeric/normal_equations.h"

enum class HXL3_termination {
  solved,     // every constraint holds within its tolerance
  stuck,      // at a local minimum of the residuals, or where hardly anything is gained
  undefined,  // the equations can't be evaluated at the start
};

struct HXL3_descent_options {
  // The share of the cost by which a step has to be predicted to reduce it. Near a solution, steps reduce
  // most of it.
  double least_reduction = 0.0;
  int patience = 30;                // steps in which the cost has to be halved
  double damping = 0.0;             // of the first step, at least
  std::span<const char> held = {};  // marks the unknowns that stay; none: all are free

  constexpr HXL3_descent_options holding(std::span<const char> unknowns) const {
    HXL3_descent_options options = *this;
    options.held = unknowns;
    return options;
  }
};
// For systems that mostly have no solution.
inline constexpr HXL3_descent_options HXL3_briefly{.least_reduction = 0.03, .patience = 6};
// For one of many starts.
inline constexpr HXL3_descent_options HXL3_hastily{.least_reduction = 0.7, .patience = 6};
// For large systems that have got stuck near a fold: shorter first steps mostly pass it. 4 of 30 nets of
// 10,000 points took 250 factorisations without, and 30 with this.
inline constexpr HXL3_descent_options HXL3_with_care{.damping = 0.1};

// Takes a system to a solution near by (Levenberg-Marquardt). If there is none, it ends at a local minimum of
// the residuals.
HXL3_termination HXL3_descend(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                              const HXL3_descent_options& options = {});

// For a system that has got stuck near a fold: descends from a few perturbed places around where it is. Their
// distance depends on the average distance of neighbours.
HXL3_termination HXL3_descend_perturbed(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                                        double neighbour_distance);
