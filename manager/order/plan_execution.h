#pragma once

#include <functional>
#include <optional>

#include "linked/linked_bodies.h"

class HXL3_changes;
class HXL3_construction_plan;
class HXL3_step_solver;
struct HXL3_construction_step;

// Solves new steps of a plan in their order. Answers the first one without a solution; none when all
// constraints hold.
int HXL3_solve_new_steps(HXL3_construction_plan& plan, HXL3_step_solver& solver,
                         const HXL3_construction_step& steps);

// Solves the steps of a plan again whose constraints don't hold after a change, and then the later steps that
// depend on what has moved. Bodies and variables are prepared before they change. Answers them with all
// constraints on them, or none when a step has no solution.
std::optional<HXL3_linked_bodies> HXL3_follow_changes(HXL3_construction_plan& plan,
                                                      const HXL3_changes& changes,
                                                      const std::function<void(HXL3_basic_g_node&)>& prepare);

// Whether the determined steps around bodies that have moved to another solution leave no freedom there. A
// linkage may move in one solution and be locked in another, so false where bodies are placed simultaneously.
bool HXL3_are_still_determined(HXL3_construction_plan& plan, const HXL3_linked_bodies& moved);
