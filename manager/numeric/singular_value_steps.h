#pragma once

#include "numeric/subdiagram.h"

// Gauss-Newton steps by a truncated singular value decomposition, for small systems that have got stuck close
// to a solution. Normal equations lose half of the digits: what holds a part by directions that are 1e-7 off
// parallel, as imported ones often are, they don't tell at all. Where that leads to no solution, the system
// stays as it is.
void HXL3_take_singular_value_steps(HXL3_subdiagram& system);
