#pragma once

#include <unordered_set>
#include <vector>

#include "numeric/subdiagram.h"

// An equation, and what it was asked by.
struct HXL3_attributed_equation {
  const HXL3_subdiagram::equation* equation;
  const HXL3_v_node* asked_by;
};

// Where equations pull against each other, and no small step brings all closer: those who ask for a few that
// can't be met either, but could without any one of them. They lie around the one that is furthest from it.
std::unordered_set<const HXL3_v_node*> HXL3_find_conflict(
    const std::vector<HXL3_attributed_equation>& equations, const HXL3_subdiagram& system);
// Where only one asker isn't met: those who hold it off, so that no small step brings it closer. None where
// one does.
std::unordered_set<const HXL3_v_node*> HXL3_find_blocking(
    const std::vector<HXL3_attributed_equation>& equations, const HXL3_subdiagram& system);
