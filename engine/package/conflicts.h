#pragma once

// Constraints that can't be satisfied together.
//
// The built-in solver leaves the least important dimension of each conflict unsatisfied, and places all
// bodies as if it didn't exist. It never releases a fix constraint, and an alternative back-end releases
// nothing. In these cases the engine releases a constraint: it removes it from the solver until the solve
// ends.

#include <algorithm>
#include <vector>

#include "engine/host.h"

struct conflicting_constraint {
  eng_c* constraint;
  ZYR_dim_status status;
};
// The constraints that an evaluation has left unsatisfied, and those that conflict with them.
using conflict_list = std::vector<conflicting_constraint>;
inline bool is_in_conflict(const conflict_list& conflicts, eng_c* constraint) {
  return std::ranges::find(conflicts, constraint, &conflicting_constraint::constraint) != conflicts.end();
}

// The priority of its group, if it belongs to one: a group is released as a whole.
int priority_of(eng_c* constraint);

eng_c* find_least_important(const conflict_list& conflicts);  // null when none may be released
void release(eng_s* package, eng_c* constraint);
void restore(eng_s* package, eng_c* constraint);
void restore_released(eng_s* package);
