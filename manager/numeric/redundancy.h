#pragma once

#include "numeric/normal_equations.h"

// What the equations of a solved system say together.
struct HXL3_redundancy {
  int rank = 0;  // so many of them are independent
  // Equations that may not be left out depend on others: the application can vary their values, and only the
  // present ones happen to fit.
  bool is_over_defined = false;
};

// At the present places, where the system was evaluated last.
HXL3_redundancy HXL3_find_redundancy(const HXL3_equation_system& system, HXL3_normal_equations& normal);
