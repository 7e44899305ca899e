#pragma once

#include <functional>
#include <limits>
#include <span>
#include <vector>

class HXL3_subdiagram;

// Makes the distance to the goals of a system as small as its equations allow. These must hold at the start,
// and hold again at the end. The system moves to a local minimum by steps that are no longer than the given
// length, since a long one could lead to another minimum. `goes_on` is called after each step and may end the
// search. Marked unknowns are held.
void HXL3_minimise(HXL3_subdiagram& system, double longest_step = std::numeric_limits<double>::infinity(),
                   std::span<const char> held = {}, const std::function<bool()>& goes_on = {});

// For each unknown, how strongly the equations hold it against the pull of the goals: the derivatives of the
// equations times their Lagrange multipliers, as absolute values.
std::vector<double> HXL3_constraint_forces(HXL3_subdiagram& system);
