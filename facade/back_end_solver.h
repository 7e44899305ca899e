#pragma once

#include "facade/solver.h"

// Whether the back-end is chosen. Throws a ZYRInputError when it is required and unavailable.
bool back_end_is_chosen(solver_choice choice);

std::unique_ptr<ZYRDimensionSystem3> new_back_end_solver(ZYRSoftwareConfiguration* configuration,
                                                         double linear_resolution, double model_size);
