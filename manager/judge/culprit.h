#pragma once

#include <span>
#include <tuple>
#include <vector>

class HXL3_v_node;
struct HXL3_conflict;

// Which constraint of a conflict is set aside, so that the others can hold. It also depends on the other new
// conflicts, and on which constraint is unmet where most are satisfied.
HXL3_v_node* HXL3_choose_culprit(const std::vector<HXL3_v_node*>& conflict,
                                 std::span<const HXL3_conflict> known, const HXL3_v_node* unmet = nullptr);

// How unimportant a constraint is to the application.
int HXL3_priority_of(HXL3_v_node& v);

// Constraints are taken in the order of the geometry that they join, equations last: what is found mustn't
// depend on the order in which constraints were made.
std::tuple<int, int, int, int> HXL3_order_key(HXL3_v_node* v);

HXL3_v_node* HXL3_find_drawn_farthest_off(const std::vector<HXL3_v_node*>& some);
