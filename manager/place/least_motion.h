#pragma once

#include "numeric/levenberg_marquardt.h"

struct HXL3_least_motion_options {
  bool may_turn = true;  // and grow, where no shifts lead to a solution
  // From where everything was drawn, if the directions were turned first and that leads nowhere.
  bool may_restart = true;
};

// Takes a system to a solution near by in which as little as possible has changed: few bodies move, they turn
// only where shifts lead to no solution, and radii change last. Where it finds none, everything is as it was.
HXL3_termination HXL3_move_least(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                                 const HXL3_least_motion_options& options = {});
