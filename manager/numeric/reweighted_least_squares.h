#pragma once

#include <span>
#include <vector>

#include "numeric/normal_equations.h"

class HXL3_v_node;

// Takes a system to a place near by where most constraints hold, and few don't: those may be far off. Told
// which constraint each equation belongs to, it answers for each whether that holds.
std::vector<bool> HXL3_satisfy_most(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                                    std::span<const HXL3_v_node* const> constraints);
