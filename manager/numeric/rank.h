#pragma once

#include "numeric/normal_equations.h"

// How many of the equations are independent, at the places where the system was evaluated last.
int HXL3_rank_of(const HXL3_equation_system& system, HXL3_normal_equations& normal);
