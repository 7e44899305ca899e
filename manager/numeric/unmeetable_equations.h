#pragma once

#include <unordered_set>
#include <vector>

#include "numeric/equation_system.h"

// An equation, and what it was asked by.
struct HXL3_asked_equation {
  const HXL3_equation_system::equation* equation;
  const HXL3_v_node* asked_by;
};

// Of equations that no small step can all meet, those who ask for some that can't be met either, but could
// without any one of them. Where there are too many to find that out, more who ask, or all.
std::unordered_set<const HXL3_v_node*> HXL3_find_unmeetable(std::vector<HXL3_asked_equation> equations,
                                                            const HXL3_equation_system& system);
