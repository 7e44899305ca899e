#pragma once

#include <unordered_map>

class HXL3_g_node;
struct HXL3_node_lists;

// One half of a symmetric model is the mirror image of the other. A few symmetries in a known plane state
// that. From their geometry, constraints lead on to more that both halves hold alike, and that was drawn
// alike. Such a mirror image is placed where its original is reflected, and can move as that does.
struct HXL3_symmetry_bond {
  HXL3_g_node *original, *mirror;
};
// By the mirror image: free geometry in no rigid set. Its original is no mirror image itself.
using HXL3_symmetry_bonds = std::unordered_map<const HXL3_g_node*, HXL3_symmetry_bond>;

HXL3_symmetry_bonds HXL3_find_symmetry_bonds(const HXL3_node_lists& lists);
