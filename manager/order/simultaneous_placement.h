#pragma once

#include "linked/linked_nodes.h"

class HXL3_contradictions;

// Solves simultaneously what has found no place step by step. Earlier steps can't foresee what later ones
// need: a linkage may have been turned to where its last bar doesn't reach.
//
// Each connected component with a constraint that doesn't hold starts from where it was at first, beside what
// `is_placed`, and where that fails together with it. Where most was drawn far off, bodies are placed
// incrementally after that, so that as many constraints as possible hold.
//
// Before the first long search, the contradictions are asked whether it would be in vain. Then the answer is
// false. They also get to know for which bodies there is no solution.
bool HXL3_place_simultaneously(const HXL3_node_lists& lists, const HXL3_known_nodes& is_placed,
                               bool also_incrementally, HXL3_contradictions* contradictions = nullptr);
