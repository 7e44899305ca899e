#pragma once

#include <cstddef>
#include <vector>

#include "place/joint_problem.h"

struct HXL3_linked_bodies;
struct HXL3_linked_nodes;

// Whether some constraints of a connected component have a solution, whatever the others ask.

// Larger sets aren't reduced one by one, nor proven infeasible: that takes too long.
inline constexpr std::size_t HXL3_most_examined = 30;

// With the bodies that they join, and what shapes there depend on.
HXL3_linked_bodies HXL3_joined_by(const std::vector<HXL3_v_node*>& some, const HXL3_linked_nodes& linked);

// Takes the bodies to a solution. While other constraints don't hold there, any solution is enough.
bool HXL3_solve_some(const std::vector<HXL3_v_node*>& some, const HXL3_linked_nodes& linked,
                     HXL3_effort effort);
// By a descent alone. The bodies stay where they are.
bool HXL3_have_solution_nearby(const std::vector<HXL3_v_node*>& some, const HXL3_linked_nodes& linked);
// Takes the bodies to where all constraints hold, by a descent. Without a solution they stay.
bool HXL3_descend_to_solution(const HXL3_linked_nodes& linked);
