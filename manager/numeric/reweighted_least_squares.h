#pragma once

#include <span>
#include <vector>

#include "numeric/normal_equations.h"

class HXL3_v_node;

// Takes a system to a state near by in which most constraints hold, and few have errors, which may be large.
// `constraints` has the constraint of each equation. Returns for each equation whether its constraint holds.
std::vector<bool> HXL3_satisfy_most(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                                    std::span<const HXL3_v_node* const> constraints);
