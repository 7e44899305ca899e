#pragma once

#include <span>

#include "numeric/subdiagram.h"

// The greatest error of a constraint, relative to its tolerance: up to 1 it holds. Several equations of a
// constraint that state one direction or place count with their Euclidean norm.
double HXL3_greatest_error(const HXL3_subdiagram& system);
// The error at which an iteration ends, by the same measure: later steps would only change rounding errors.
double HXL3_rounding_error();

double HXL3_squared_residuals(std::span<const HXL3_subdiagram::equation> equations);

// Near a fold, where the set of solutions turns back, residuals grow as the square of the distance from it.
// So they can be small although the iteration is stuck at a noticeable distance from a solution.
bool HXL3_are_near_fold(double squared_residuals, double size);
