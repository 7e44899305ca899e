#pragma once

struct HXL3_node_lists;

// Two placements from different starts mostly tell whether a geometry can still move. But the second one may
// have ended in another solution, or in the same one by chance. So where the number of constraints says
// otherwise than they do, it is asked whether the geometry can move from where it is.
void HXL3_settle_doubtful_definitions(HXL3_node_lists& lists);

// A stage may have taken a constraint for one too many, or found no place for it in its order. But what holds
// together contradicts nothing: all of that is told solved.
void HXL3_clear_what_holds(HXL3_node_lists& lists);
