#pragma once

#include "numeric/normal_equations.h"

enum class HXL3_iteration_end {
  solved,     // every equation holds within the resolutions
  stuck,      // at a place from which no step leads closer to a solution
  slow,       // on its way, where it was given up; only a brief descent ends so
  undefined,  // the equations can't be evaluated at the start
};

// Takes a system from where it is to a solution near by, and leaves it at the best place that it has found.
HXL3_iteration_end HXL3_iterate(HXL3_equation_system& system, HXL3_normal_equations& normal);
// The same for what has one place near by, from where it was evaluated: with longer steps, and only to within
// so many resolutions.
HXL3_iteration_end HXL3_iterate_held(HXL3_equation_system& system, HXL3_normal_equations& normal,
                                     double greatest_error);

// Only from there, as far as steps clearly lead closer.
HXL3_iteration_end HXL3_descend(HXL3_equation_system& system, HXL3_normal_equations& normal);
// The same for what mostly has no solution: it gives up where steps lead on slowly. Along a curve it also
// starts on the next pieces.
HXL3_iteration_end HXL3_descend_briefly(HXL3_equation_system& system, HXL3_normal_equations& normal);
// For one of many starts: it gives up where the next step doesn't promise most of what is left, as it does
// near a solution.
HXL3_iteration_end HXL3_descend_hastily(HXL3_equation_system& system, HXL3_normal_equations& normal);

// The same as the first of them, but what is held stays.
HXL3_iteration_end HXL3_descend_with_held(HXL3_equation_system& system, HXL3_normal_equations& normal);

// Takes it to the nearest place where the equations are balanced, whether they hold there or pull against
// each other.
HXL3_iteration_end HXL3_balance(HXL3_equation_system& system, HXL3_normal_equations& normal);

// The greatest error of an equation, in resolutions: up to 1 it holds.
double HXL3_greatest_error(const HXL3_equation_system& system);
// Up to this one nothing is left but rounding. Far off the origin, that is more than elsewhere.
double HXL3_rounding_error();
