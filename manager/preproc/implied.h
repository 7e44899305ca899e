#pragma once

#include <span>
#include <unordered_set>

class HXL3_common_planes;
class HXL3_v_node;
struct HXL3_linked_bodies;

// Constraints that say nothing new, since others say it already. They take no freedom, and needn't be solved
// for: they hold as soon as these do. In doubt none is told, so what contradicts others never is.
using HXL3_implied = std::unordered_set<const HXL3_v_node*>;

// Those that ask again for what one before them asks of the same two geometries, on the same sides.
HXL3_implied HXL3_find_duplicate_constraints(std::span<HXL3_v_node* const> constraints);
// Those that follow from what others before them hold together, as in a ring of parallel faces, or with the
// third bolt through two plates. All look the way that they do now; where somebody has to turn over, what was
// implied may no longer hold.
HXL3_implied HXL3_find_implied(const HXL3_linked_bodies& linked, HXL3_common_planes& planes);
