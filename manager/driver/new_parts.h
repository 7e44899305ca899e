#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "place/joint_search.h"

class HXL3_contradictions;
class HXL3_d_node;

// It has never held, and doesn't yet.
bool HXL3_is_new_constraint(const HXL3_d_node& d);
// With more of them the whole model is new, and there is no assembly to which parts could be moved.
inline constexpr std::size_t HXL3_most_new_constraints = 30;

// The new ones among these. Those that are proven to contradict others are left out of the graph: no part
// moves for them. None where there are too many.
std::vector<HXL3_d_node*> HXL3_find_new_constraints(std::span<HXL3_d_node* const> constraints,
                                                    HXL3_contradictions& contradictions);

// Moves new parts to the assembly to which constraints join them, each as one rigid body with all that
// already hangs on it. Of two such groups the smaller one moves, and none with a fixed member. False when no
// part has to move, or some of the constraints don't hold then. In that case nothing has moved.
bool HXL3_join_new_parts(std::vector<HXL3_d_node*> constraints, HXL3_effort effort = HXL3_effort::restarts);
// The same for those that don't hold. Contradictions are only looked for where a descent finds no place, or a
// part has its place already.
bool HXL3_join_new_parts(std::span<HXL3_d_node* const> constraints, HXL3_contradictions& contradictions);
