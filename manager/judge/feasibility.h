#pragma once

#include <cstddef>
#include <vector>

#include "place/joint_problem.h"

class HXL3_v_node;
struct HXL3_kept_state;
struct HXL3_linked_bodies;
struct HXL3_linked_nodes;

// Which constraints of a connected component have a common solution.

// Constraints. Larger sets aren't extended one by one, nor proven infeasible: that takes too long. Chosen by
// trial: with 10, some conflicts at swept surfaces aren't found, and 100 finds no more.
inline constexpr std::size_t HXL3_most_examined = 30;
// Unsatisfied constraints. If there are more, no long search is made around each of them: most are satisfied
// again once a few conflicts are resolved. Chosen for two rigid groups of points that are joined by one bar
// too many: with 30, more than this bar is set aside.
inline constexpr std::size_t HXL3_most_searched = 5;

// The bodies that some constraints join, with the geometry on which their shapes depend.
HXL3_linked_bodies HXL3_joined_by(const std::vector<HXL3_v_node*>& some, const HXL3_linked_nodes& component);

// --- Functions that move the bodies to a solution. Without one, no body moves ---

// Solves some constraints. If the rest can't be satisfied as well, any solution is enough.
bool HXL3_solve_some(const std::vector<HXL3_v_node*>& some, const HXL3_linked_nodes& component,
                     HXL3_effort effort);
// Solves all constraints, or all but one, by a descent alone.
bool HXL3_descend_to_solution(HXL3_linked_nodes component, const HXL3_v_node* without = nullptr);
// Moves the placed bodies to where as many constraints as possible are satisfied (a maximal feasible subset),
// near where they were drawn. Returns the unsatisfied constraints.
std::vector<HXL3_v_node*> HXL3_go_to_feasible_subset(const HXL3_linked_nodes& component,
                                                     const HXL3_kept_state& drawn);

// --- Functions that move no body ---

// Whether a descent finds a solution for some constraints.
bool HXL3_have_solution_nearby(const std::vector<HXL3_v_node*>& some, const HXL3_linked_nodes& component);
// Whether all constraints but one have a solution nearby, and a few of them contradict that one. Then a
// search for a solution of all is in vain.
bool HXL3_is_one_held_off(const HXL3_linked_nodes& component);
