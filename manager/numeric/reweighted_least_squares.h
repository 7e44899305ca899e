#pragma once

#include <span>
#include <vector>

#include "numeric/normal_equations.h"

class HXL3_v_node;

// Takes a system to a place near by where most of those who ask for its equations get what they ask for, and
// few don't. Who asks for each is told in the order of the equations, and so is the answer: whether they get
// it.
std::vector<bool> HXL3_satisfy_most(HXL3_subdiagram& system, HXL3_normal_equations& normal,
                                    std::span<const HXL3_v_node* const> asked_by);
