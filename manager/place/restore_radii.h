#pragma once

#include "numeric/normal_equations.h"

// A solution may have changed free radii without need. Looks for a solution near by with the former radii.
// Returns false if there is none, and a radius has almost vanished: geometry that small would touch anything.
bool HXL3_restore_radii(HXL3_subdiagram& system, HXL3_normal_equations& normal);
