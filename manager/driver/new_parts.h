#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "place/joint_problem.h"

class HXL3_contradictions;
class HXL3_d_node;

// Whether the constraint is unsatisfied, and has been since it was added.
bool HXL3_is_new_constraint(const HXL3_d_node& d);
// With more new constraints, a new construction plan is faster, and ends in the same place. Joined one by
// one, 200 new boxes in a row take 290 ms instead of 4.
inline constexpr std::size_t HXL3_most_new_constraints = 30;
// Constraints that may contradict others, by a quick test: a proof around them is worth its time.
std::vector<HXL3_d_node*> HXL3_find_doubtful(std::span<HXL3_d_node* const> constraints);

// Moves new parts to the assembly to which new constraints join them, each together with the bodies that are
// already joined to it, as one rigid body. Of two such groups the smaller one moves, and none with a fixed
// member. False when no part has to move, or some of the constraints aren't satisfied then. In that case
// nothing has moved.
bool HXL3_join_new_parts(std::vector<HXL3_d_node*> new_constraints, HXL3_effort effort);
// The same for all unsatisfied constraints among these: first by a descent alone. If that fails, conflicts
// around them are proven, and new parts are joined by the other constraints.
bool HXL3_join_new_parts(std::span<HXL3_d_node* const> constraints, HXL3_contradictions& contradictions);
