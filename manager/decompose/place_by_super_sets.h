#pragma once

#include <vector>

struct HXL3_linked_bodies;
struct HXL3_super_set;

// Solves each super set by itself whose constraints don't hold, and then the constraints between them, each
// super set as one body. False when there is no solution so; then all are where they were.
bool HXL3_place_by_super_sets(const HXL3_linked_bodies& linked,
                              const std::vector<HXL3_super_set>& super_sets);
// The same, where nearly all bodies are in a few super sets, and only as long as their bodies can be placed
// one by one: that hardly takes any time.
bool HXL3_place_one_by_one_in_super_sets(const HXL3_linked_bodies& linked,
                                         const std::vector<HXL3_super_set>& super_sets);
