#pragma once

#include "numeric/normal_equations.h"

enum class HXL3_termination {
  solved,     // every equation holds within the resolutions
  stuck,      // at a place from which no step leads closer to a solution
  undefined,  // the equations can't be evaluated at the start
};

// How a descent goes on, and when it gives up.
struct HXL3_descent {
  // The share of what is left that a step has to promise. Near a solution that is most of it.
  double least_gain = 0.0;
  int patience = 30;        // in steps: what takes longer to halve its squares leads nowhere
  bool keeps_held = false;  // the columns that are held before
  double damping = 0.0;     // to begin with, at least
};
// For what mostly has no solution.
inline constexpr HXL3_descent HXL3_briefly{.least_gain = 0.03, .patience = 6};
// For one of many starts.
inline constexpr HXL3_descent HXL3_hastily{.least_gain = 0.7, .patience = 6};
inline constexpr HXL3_descent HXL3_held_briefly{.least_gain = 0.03, .patience = 6, .keeps_held = true};
// Where long first steps have led a large system to where a valley folds back, shorter ones mostly pass that.
inline constexpr HXL3_descent HXL3_with_care{.damping = 0.1};

// Takes a system from where it is to a solution near by. Where there is none, it ends where the equations are
// balanced, and pull against each other.
HXL3_termination HXL3_descend(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                              const HXL3_descent& how = {});

// Where all but hold and no step leads on, they have come to where a valley folds back. A little aside of the
// start, the way down mostly passes that: tries a few such places around where the system is. Told how far
// neighbours are apart.
bool HXL3_is_nearly_there(const HXL3_subdiagram& system);
HXL3_termination HXL3_descend_perturbed(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                                        double way_between);

// The greatest error of a constraint, in resolutions: up to 1 it holds. Where several equations tell a
// direction or a place, it is as long as their errors together.
double HXL3_greatest_error(const HXL3_subdiagram& system);
// Up to this one nothing is left but rounding. Far off the origin, that is more than elsewhere.
double HXL3_rounding_error();
