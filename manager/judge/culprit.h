#pragma once

#include <span>
#include <vector>

#include "nodes/creation_order.h"

class HXL3_v_node;
struct HXL3_conflict;

// Chooses the constraint of a conflict that is set aside. The choice also depends on the other new conflicts,
// and on which constraint is unsatisfied where most are satisfied.
HXL3_v_node* HXL3_choose_culprit(const std::vector<HXL3_v_node*>& conflict,
                                 std::span<const HXL3_conflict> known, const HXL3_v_node* unsatisfied);

// How unimportant a constraint is to the application.
int HXL3_priority_of(HXL3_v_node& v);

// Constraints are examined in the order of the geometry that they join, equations last. So the result doesn't
// depend on the order in which constraints were created.
HXL3_order HXL3_order_key(HXL3_v_node* v);

HXL3_v_node* HXL3_find_drawn_farthest_off(const std::vector<HXL3_v_node*>& some);
