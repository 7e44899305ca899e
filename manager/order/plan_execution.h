#pragma once

#include <functional>
#include <optional>
#include <span>

#include "linked/linked_bodies.h"

class HXL3_changes;
class HXL3_construction_plan;
class HXL3_step_solver;
struct HXL3_construction_step;

// Solves new steps of a plan in their order. Returns the first step without a solution; none when all
// constraints are satisfied.
int HXL3_solve_new_steps(HXL3_construction_plan& plan, HXL3_step_solver& solver,
                         const HXL3_construction_step& steps);

// Solves the steps again that a change leaves unsatisfied, and then later steps that depend on moved bodies.
// `prepare` is called for each body and variable before it changes. Returns these bodies and variables with
// all constraints on them, or nothing when a step has no solution. The bodies in `moved_before` are at their
// new places already, and others follow them.
std::optional<HXL3_linked_bodies> HXL3_follow_changes(HXL3_construction_plan& plan,
                                                      const HXL3_changes& changes,
                                                      std::span<HXL3_g_node* const> moved_before,
                                                      const std::function<void(HXL3_basic_g_node&)>& prepare);

// Whether the determined steps around bodies still leave no freedom, now that these have moved to another
// solution. A linkage may move in one solution and be locked in another, so false if a determined step has
// several bodies.
bool HXL3_are_still_determined(HXL3_construction_plan& plan, const HXL3_linked_bodies& moved);
