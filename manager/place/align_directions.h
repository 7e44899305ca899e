#pragma once

#include "numeric/normal_equations.h"

// An equation for a direction that doesn't depend on places. How a line lies that touches a circle follows
// from the place where it does.
bool HXL3_is_for_direction(const HXL3_subdiagram::equation& each, const HXL3_subdiagram& system);
// The greatest residual of these, in radians.
double HXL3_direction_error(const HXL3_subdiagram& system);

// Solves these equations alone, up to the given error, by turning what isn't held. The system is evaluated
// before and after.
void HXL3_align_directions(HXL3_subdiagram& system, HXL3_normal_equations& normal, double tolerance);
