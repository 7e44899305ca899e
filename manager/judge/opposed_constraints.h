#pragma once

#include <vector>

class HXL3_v_node;
struct HXL3_linked_nodes;

// What the equations of a connected component tell where not all of its constraints have a common solution.

// Takes the bodies to the least squares of all residuals, whether the constraints hold there or not.
void HXL3_minimise_residuals(const HXL3_linked_nodes& linked);
// To where most constraints hold nearby: the larger a residual, the less it counts. Answers the others.
std::vector<HXL3_v_node*> HXL3_solve_most(const HXL3_linked_nodes& linked);

// At the least squares, the gradients of unmet constraints cancel each other. Answers a few that do so,
// around the one that is furthest off. Empty where all hold: then the bodies stay there.
std::vector<HXL3_v_node*> HXL3_find_opposed(const HXL3_linked_nodes& linked);
// Where all hold but one: with it, the constraints that hold its ends to each other, in the smallest split
// component that tells it. Empty where they leave it a freedom.
std::vector<HXL3_v_node*> HXL3_find_opposed_to_unmet(HXL3_v_node& unmet, const HXL3_linked_nodes& block);

// Whether the Jacobian has a lower rank than the constraints have one by one, whatever their values.
bool HXL3_are_dependent(const HXL3_linked_nodes& linked);
bool HXL3_are_points_dependent(const HXL3_linked_nodes& linked);  // where all constraints are about points
