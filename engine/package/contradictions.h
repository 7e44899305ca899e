#pragma once

// What can't hold together.
//
// The built-in solver leaves out what matters least of each contradiction, and places all others as if it
// weren't asked for. What is fixed it leaves alone, and an alternative back-end releases nothing: there the
// engine takes constraints out of the solver for the time of a solve.

#include <algorithm>
#include <vector>

#include "engine/host.h"

// Constraints that an evaluation has left unsatisfied, or that contradict these.
struct accused {
  eng_c* constraint;
  ZYR_dim_status status;
};
using finding = std::vector<accused>;
inline auto find_accused(const finding& found, eng_c* constraint) {
  return std::ranges::find(found, constraint, &accused::constraint);
}

// That of its group, which goes as a whole. What has priority 0 is never released.
int priority_of(eng_c* constraint);

eng_c* find_least_important(const finding& found);  // null when all have to hold
void release(eng_s* package, eng_c* constraint);
void take_up(eng_s* package, eng_c* constraint);
void take_up_released(eng_s* package);
