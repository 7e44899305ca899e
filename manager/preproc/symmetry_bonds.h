#pragma once

#include <unordered_map>

class HXL3_g_node;
struct HXL3_node_lists;

// One half of a symmetric model is the mirror image of the other. A few symmetry constraints with a known
// plane state that. Further pairs are found along constraints that both halves have, if they were drawn as
// mirror images. A mirror image is placed by reflecting its original, and can move as that does.
struct HXL3_symmetry_bond {
  HXL3_g_node *original, *mirror;
};
// By the mirror image: free geometry in no rigid set. Its original is no mirror image itself.
using HXL3_symmetry_bonds = std::unordered_map<const HXL3_g_node*, HXL3_symmetry_bond>;

HXL3_symmetry_bonds HXL3_find_symmetry_bonds(const HXL3_node_lists& lists);
