#pragma once

#include <vector>

#include "linked/linked_nodes.h"

// Of a point for which the others leave no place, since it has a distance too many: those that pull against
// each other. All points have to be held by three distances, the first one by four, each from known points or
// from some that come later; the distances stand in the order of their points. Then what pulls at a point is
// balanced by its own distances, and passed on to those that hold it. Empty where it isn't so, and where that
// takes ever stronger pulls: there a little slack is enough for all to hold. The same where a point may have
// come to the wrong side of those that hold it.
std::vector<HXL3_v_node*> HXL3_find_pulling_distances(const HXL3_linked_nodes& held);
