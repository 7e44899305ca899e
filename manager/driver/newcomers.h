#pragma once

#include <cstddef>
#include <span>

class HXL3_contradictions;
class HXL3_d_node;

// It is new, and doesn't hold yet.
bool HXL3_is_new_mate(HXL3_d_node& d);
// Where more are new, the whole model is, and nobody stands yet to whom others could come.
inline constexpr std::size_t HXL3_most_new_mates = 30;

// Who is mated comes to the others, and what hangs together with it comes along as one body. Of two such
// groups the smaller one comes, and none that holds to something fixed. False when nobody has to come for
// these constraints, or not all of them hold then. In that case nobody has moved. Nobody comes for what is
// proven to contradict the others: that is taken out before.
bool HXL3_let_newcomers_come(std::span<HXL3_d_node* const> constraints, HXL3_contradictions& contradictions);
