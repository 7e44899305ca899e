#pragma once

#include <unordered_set>
#include <vector>

#include "numeric/subdiagram.h"

// An equation, with the constraint that it belongs to.
struct HXL3_attributed_equation {
  const HXL3_subdiagram::equation* equation;
  const HXL3_v_node* constraint;
};

// At a local minimum of the residuals, the linearised equations contradict each other. Returns a minimal set
// of constraints that do, near the one with the greatest error: without any one of them, all others could
// hold.
std::unordered_set<const HXL3_v_node*> HXL3_find_conflict(
    const std::vector<HXL3_attributed_equation>& equations, const HXL3_subdiagram& system);
// For a system in which a single constraint is unsatisfied: the constraints that prevent any small step from
// reducing its error. None if there is such a step.
std::unordered_set<const HXL3_v_node*> HXL3_find_blocking(
    const std::vector<HXL3_attributed_equation>& equations, const HXL3_subdiagram& system);
