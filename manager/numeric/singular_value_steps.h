#pragma once

#include "numeric/subdiagram.h"

// Gauss-Newton steps by a truncated singular value decomposition, for small systems that have got stuck close
// to a solution. Normal equations lose half of the digits. So they miss a constraint that only holds a part
// because directions are 1e-7 off parallel, as imported ones often are. If the steps lead to no solution, the
// system stays as it is.
void HXL3_take_singular_value_steps(HXL3_subdiagram& system);
