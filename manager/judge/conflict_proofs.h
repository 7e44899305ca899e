#pragma once

#include <vector>

class HXL3_v_node;
struct HXL3_linked_bodies;

// Proofs that constraints have no common solution, wherever the bodies go and on whichever side of each other
// they lie. They need no search: the relations of features tell it (preproc/feature_relations.h). What can't
// be proven may still be infeasible.
bool HXL3_are_proven_infeasible(const HXL3_linked_bodies& linked);
// A minimal conflict set of these. The first constraints are left out first.
std::vector<HXL3_v_node*> HXL3_find_proven_conflict(const HXL3_linked_bodies& linked);
