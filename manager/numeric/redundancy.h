#pragma once

#include <vector>

#include "numeric/normal_equations.h"

// What the equations of a solved system say together.
struct HXL3_redundancy {
  int rank = 0;  // so many of them are independent
  // The constraints that over-define the group: they may not be left out, since the application can vary
  // their values, and yet depend on each other. Only the present values happen to fit.
  std::vector<HXL3_v_node*> over_defining;
};

// At the present places, where the system was evaluated last.
int HXL3_rank_of(const HXL3_equation_system& system, HXL3_normal_equations& normal);
HXL3_redundancy HXL3_find_redundancy(const HXL3_equation_system& system, HXL3_normal_equations& normal);

// How well the equations determine the solution: from 0, where it could as well be elsewhere, to 1.
double HXL3_conditioning(const HXL3_equation_system& system);
