#pragma once

#include <cstddef>
#include <vector>

#include "place/joint_problem.h"

class HXL3_v_node;
struct HXL3_kept_state;
struct HXL3_linked_bodies;
struct HXL3_linked_nodes;

// Which constraints of a connected component hold together, whatever the others ask.

// Larger sets aren't reduced one by one, nor proven infeasible: that takes too long.
inline constexpr std::size_t HXL3_most_examined = 30;
// A conflict is searched for around each unmet constraint only if there are no more. Of many, most hold again
// once a few conflicts are resolved.
inline constexpr std::size_t HXL3_most_searched = 5;

// The bodies that some constraints join, and what shapes there depend on.
HXL3_linked_bodies HXL3_joined_by(const std::vector<HXL3_v_node*>& some, const HXL3_linked_nodes& component);

// --- These take the bodies to a solution. Where there is none, the bodies stay ---

// Of some constraints. While others don't hold there, any solution is enough.
bool HXL3_solve_some(const std::vector<HXL3_v_node*>& some, const HXL3_linked_nodes& component,
                     HXL3_effort effort);
// Of all, or all but one, by a descent alone.
bool HXL3_descend_to_solution(HXL3_linked_nodes component, const HXL3_v_node* without = nullptr);
// To where as many constraints as possible hold (a maximal feasible subset), near where the bodies were
// drawn. They come from where they were placed. Answers the unmet constraints.
std::vector<HXL3_v_node*> HXL3_go_to_feasible_subset(const HXL3_linked_nodes& component,
                                                     const HXL3_kept_state& drawn);

// --- These only look ---

// By a descent alone.
bool HXL3_have_solution_nearby(const std::vector<HXL3_v_node*>& some, const HXL3_linked_nodes& component);
// Whether a single constraint keeps all from holding, so that no search for a solution of all is worth its
// time: where all others hold nearby, and a few of them contradict it.
bool HXL3_is_one_held_off(const HXL3_linked_nodes& component);
