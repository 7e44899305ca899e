#pragma once

class HXL3_contradictions;
struct HXL3_linked_nodes;
struct HXL3_node_lists;

// Finds the statuses of all nodes, from the places alone. A satisfied constraint is solved. Geometry without
// degrees of freedom is well defined.
void HXL3_judge(HXL3_node_lists& lists, const HXL3_contradictions& contradictions);
// The same for a connected component without curves and surfaces that are known by evaluation.
void HXL3_judge(const HXL3_linked_nodes& part, HXL3_node_lists& lists,
                const HXL3_contradictions& contradictions);
