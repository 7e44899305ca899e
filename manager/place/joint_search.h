#pragma once

#include "linked/linked_bodies.h"
#include "place/joint_problem.h"

// Tries one strategy after the other, in the order of the lists in joint_search.cpp, and then reduces the
// motion of the bodies. Returns false without a solution: then no body has moved, unless the search was
// incremental.
bool HXL3_search_joint_place(const HXL3_joint_problem& problem);

// Whether most constraints on several bodies were unsatisfied as drawn. A simultaneous search seldom finds a
// solution then, so an incremental one follows.
bool HXL3_were_mostly_drawn_off(const HXL3_linked_bodies& linked);
