#pragma once

#include <vector>

class HXL3_v_node;
struct HXL3_linked_nodes;

// Finds conflicting constraints of a connected component from the gradients of its equations.

// Moves the bodies to a local minimum of the sum of all squared residuals, even if that is no solution.
void HXL3_minimise_residuals(const HXL3_linked_nodes& linked);
// Moves the bodies to a nearby place where most constraints are satisfied, by reweighted least squares: the
// larger a residual, the smaller its weight. Returns the unsatisfied constraints.
std::vector<HXL3_v_node*> HXL3_solve_most(const HXL3_linked_nodes& linked);

// In a local minimum, the gradients of unsatisfied constraints cancel each other. Returns a few constraints
// that do so, around the one with the largest residual. Empty if all are satisfied: then the bodies stay
// there.
std::vector<HXL3_v_node*> HXL3_find_opposed(const HXL3_linked_nodes& linked);
// If all constraints but one are satisfied: this one, and those that block the motion of its ends, in the
// smallest split component where there are such. Empty if its ends can move.
std::vector<HXL3_v_node*> HXL3_find_opposed_to(HXL3_v_node& unsatisfied, const HXL3_linked_nodes& block);

// Whether the Jacobian has a lower rank than the constraints have one by one, whatever their values.
bool HXL3_are_dependent(const HXL3_linked_nodes& linked);
bool HXL3_are_points_dependent(const HXL3_linked_nodes& linked);  // where all constraints are about points
