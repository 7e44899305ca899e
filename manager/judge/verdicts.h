#pragma once

class HXL3_contradictions;
struct HXL3_linked_nodes;
struct HXL3_node_lists;

// What became of everything, told from where it is once all have been placed, whatever way has led there. A
// constraint that holds is solved. Geometry is well defined when nothing that it hangs together with lets it
// move; what others have held to its place one by one needs no question.
void HXL3_judge(HXL3_node_lists& lists, const HXL3_contradictions& contradictions);
// The same for some that hang together with nobody else. Not for curves and surfaces that are known by
// evaluation.
void HXL3_judge(const HXL3_linked_nodes& part, HXL3_node_lists& lists,
                const HXL3_contradictions& contradictions);
