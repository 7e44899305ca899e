#pragma once

#include <vector>

class HXL3_v_node;
struct HXL3_linked_bodies;

// Proofs that constraints have no common solution, wherever the bodies go and on whichever side of each other
// they lie. They need no search, only the relations of features (preproc/feature_relations.h).
// Constraints without such a proof may still be infeasible.
bool HXL3_are_proven_infeasible(const HXL3_linked_bodies& linked);
// A minimal conflict set of these constraints. Empty without a proof.
std::vector<HXL3_v_node*> HXL3_find_proven_conflict(const HXL3_linked_bodies& linked);
