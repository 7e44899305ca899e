#pragma once

#include <vector>

#include "nodes/node_lists.h"

class HXL3_d_node;
class HXL3_g_node;
class HXL3_symmetry_star;

// What the symmetries of a model mean for the rest of its graph. Each function takes up one thing that they
// can say; the pass that calls them is HXL3_preproc::occ_symmetry_bonds.

using HXL3_symmetries = std::vector<HXL3_symmetry_star*>;

// Those that something still depends on.
void HXL3_drop_settled(HXL3_symmetries& symmetries);

// Two symmetries that agree in the plane and in an element have the same image too. Two that agree in both
// elements have the same plane. One of them is enough.
void HXL3_merge_symmetries(HXL3_symmetries& symmetries);

// Where a geometry must be its own image, and where the directions of a pair can lie in one way only, other
// constraints say it better. `with_angles`, the present geometry may decide between two ways. Answers whether
// anything has changed.
bool HXL3_settle_own_images(HXL3_symmetry_star& symmetry, bool with_angles);

// Where a symmetry already sees to the directions, another between parallel geometry needn't.
void HXL3_drop_repeated_directions(const HXL3_symmetries& symmetries);

// Of constraints that are mirror images of each other, one is only checked from now on.
void HXL3_retire_mirrored_constraints(const HXL3_symmetries& symmetries);

// --- For the above ---

// The two become one geometry.
void HXL3_join_places(HXL3_g_node& a, HXL3_g_node& b);
// Takes it out of the graph, as others say all of it.
void HXL3_settle_symmetry(HXL3_symmetry_star& symmetry);
