#pragma once

#include <unordered_map>

class HXL3_g_node;
struct HXL3_node_lists;

// A geometry, and the mirror image that constraints make of it: so one half of a symmetric model tells the
// other. Where a plane that stands mirrors some geometry onto another, constraints lead on from both to more
// that they hold alike, and that was drawn alike: so both halves find their places alike, and what can move
// in one of them can move in the other.
struct HXL3_symmetry_bond {
  HXL3_g_node *original, *mirror;
};
// By what each is an image of. Only free geometry that is in no rigid set, and none whose original is an
// image itself.
using HXL3_symmetry_bonds = std::unordered_map<const HXL3_g_node*, HXL3_symmetry_bond>;

HXL3_symmetry_bonds HXL3_find_symmetry_bonds(const HXL3_node_lists& lists);
