#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "place/joint_search.h"

class HXL3_contradictions;
class HXL3_d_node;

// It is new, and doesn't hold yet.
bool HXL3_is_new_mate(const HXL3_d_node& d);
// Where more are new, the whole model is, and nobody stands yet to whom others could come.
inline constexpr std::size_t HXL3_most_new_mates = 30;

// Of these, the new ones that don't hold yet. What is proven to contradict the others is taken out: nobody
// comes for that. None where there are too many.
std::vector<HXL3_d_node*> HXL3_find_new_mates(std::span<HXL3_d_node* const> constraints,
                                              HXL3_contradictions& contradictions);

// Who is mated comes to the others, and what hangs together with it comes along as one body. Of two such
// groups the smaller one comes, and none that holds to something fixed. False when nobody has to come for
// these mates, or not all of them hold then. In that case nobody has moved.
bool HXL3_let_newcomers_come(std::vector<HXL3_d_node*> mates, HXL3_effort effort = HXL3_effort::restarts);
// The same for those that don't hold. What contradicts itself is only looked for where they find no place, or
// where somebody is held already.
bool HXL3_let_newcomers_come(std::span<HXL3_d_node* const> constraints, HXL3_contradictions& contradictions);
