#pragma once

#include "linked/linked_bodies.h"
#include "place/joint_problem.h"

// Tries one strategy after the other, in the order of the lists in joint_search.cpp, and then moves the
// bodies as little as possible. False where there is no solution: then they are where they were before.
bool HXL3_search_joint_place(const HXL3_joint_problem& problem);

// Several bodies of which most constraints don't hold as they were drawn. All at once they seldom find a
// solution, so the search is incremental.
bool HXL3_were_mostly_drawn_off(const HXL3_linked_bodies& linked);
