#pragma once

#include "numeric/normal_equations.h"

// Whether an equation is for directions alone. The direction of a tangent to a circle isn't: it depends on
// the point of contact.
bool HXL3_is_for_direction(const HXL3_subdiagram::equation& each, const HXL3_subdiagram& system);
// The greatest residual of such equations, in radians.
double HXL3_direction_error(const HXL3_subdiagram& system);

// Solves only these equations, up to the given error, by the rotations that aren't held. The system is
// evaluated before and after.
void HXL3_align_directions(HXL3_subdiagram& system, HXL3_normal_equations& normal, double tolerance);
