#pragma once

#include <unordered_set>
#include <vector>

#include "numeric/equation_system.h"

// An equation, and what it was asked by.
struct HXL3_asked_equation {
  const HXL3_equation_system::equation* equation;
  const HXL3_v_node* asked_by;
};

// Of equations that can't all be met by a step of this length: those who ask for a few of them that can't
// either, but could without any one of these. They lie around the one that is furthest from being met.
std::unordered_set<const HXL3_v_node*> HXL3_find_unmeetable(const std::vector<HXL3_asked_equation>& equations,
                                                            const HXL3_equation_system& system,
                                                            double least_step);
