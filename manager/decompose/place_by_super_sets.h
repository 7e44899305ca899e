#pragma once

#include <vector>

struct HXL3_linked_bodies;
struct HXL3_super_set;

// Solves each super set with an unsatisfied constraint alone, and then the constraints between super sets,
// with each super set as one body. False when this finds no solution; then no body has moved.
bool HXL3_place_by_super_sets(const HXL3_linked_bodies& linked,
                              const std::vector<HXL3_super_set>& super_sets);
// The same, but only if nearly all bodies are in a few super sets, and the bodies of these can be placed one
// by one: that hardly takes any time.
bool HXL3_place_one_by_one_in_super_sets(const HXL3_linked_bodies& linked,
                                         const std::vector<HXL3_super_set>& super_sets);
