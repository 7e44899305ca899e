#pragma once

#include "numeric/normal_equations.h"

// A solution may have other radii than before, though no constraint asks for them. Goes to a solution near by
// with the radii from before, if there is one. False where there is none, and a radius has almost vanished:
// what is that small would touch anything.
bool HXL3_restore_radii(HXL3_subdiagram& system, HXL3_normal_equations& normal);
