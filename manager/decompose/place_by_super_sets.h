#pragma once

#include <vector>

struct HXL3_linked_bodies;
struct HXL3_super_set;

// Places each super set by itself whose constraints don't hold, and then all together, each as one body.
// False when that leads nowhere; then all are where they were.
bool HXL3_place_by_super_sets(const HXL3_linked_bodies& linked,
                              const std::vector<HXL3_super_set>& super_sets);
// The same, where nearly all are in a few super sets, and only as long as one body after the other finds its
// place in them: then hardly anything is left to be solved for.
bool HXL3_place_one_by_one_in_super_sets(const HXL3_linked_bodies& linked,
                                         const std::vector<HXL3_super_set>& super_sets);
