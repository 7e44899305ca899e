#pragma once

#include "linked/linked_nodes.h"

class HXL3_contradictions;

// Places the bodies simultaneously that have no solution step by step. Earlier steps can't foresee what later
// ones need: a linkage may have been turned to where its last bar doesn't reach.
//
// Each connected component with an unsatisfied constraint starts from where it was drawn. At first, bodies
// that are already placed stay. If there is no solution then, they move as well. Components of which most was
// drawn far off are then placed incrementally, so that as many constraints as possible are satisfied.
//
// Before the first long search, the contradictions look for a proof that the model has no solution. Then the
// answer is false. Bodies without a solution are reported to them.
bool HXL3_place_simultaneously(const HXL3_node_lists& lists, const HXL3_known_nodes& is_placed,
                               bool also_incrementally, HXL3_contradictions* contradictions);
