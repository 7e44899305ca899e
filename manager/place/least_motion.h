#pragma once

#include "numeric/levenberg_marquardt.h"

// Takes a system to a solution near by in which as little as possible has changed since the start: few bodies
// move, they turn only where shifts don't lead there, and radii stay unless nothing else does. Where nothing
// of that is found, everything is as it was. It may be asked for shifts alone.
HXL3_termination HXL3_move_least(HXL3_subdiagram& system, HXL3_normal_equations& normal);
HXL3_termination HXL3_shift_least(HXL3_subdiagram& system, HXL3_normal_equations& normal);
// The same where another solution is known, and only a nearer one is worth something: it is tried once.
HXL3_termination HXL3_move_less(HXL3_subdiagram& system, HXL3_normal_equations& normal);

// Turns what isn't held to where it looks the way that it should, nearly, as far as places have no say in
// that. The system is evaluated before and after.
void HXL3_turn_first(HXL3_subdiagram& system, HXL3_normal_equations& normal, double nearly);
// Where the equations hold with other radii than before: to a place next to there with those that they had.
// False where a radius has to vanish: what is that small would touch anything.
bool HXL3_keep_radii(HXL3_subdiagram& system, HXL3_normal_equations& normal);
