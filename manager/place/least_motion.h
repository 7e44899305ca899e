#pragma once

#include "numeric/levenberg_marquardt.h"

struct HXL3_least_motion_options {
  bool may_turn = true;  // if no translations lead to a solution; then radii may change as well
  // If directions were solved first and that led to no solution, a second attempt starts as drawn.
  bool may_restart = true;
};

// Finds a solution near by that changes as little as possible: few bodies move, they rotate only if
// translations lead to no solution, and radii change last. Without a solution, the system stays as it was.
HXL3_termination HXL3_move_least(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                                 const HXL3_least_motion_options& options = {});
