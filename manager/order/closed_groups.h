#pragma once

#include <vector>

#include "linked/joined_bodies.h"

// Bodies that hold each other, so that none of them can be placed before the others. One that hangs on none
// of the rest is a group of its own.
struct HXL3_closed_group {
  std::vector<int> bodies;
  bool is_held;  // as many equations as freedoms, also in the groups that it hangs on
};

// The smallest groups of some bodies, those first on which others hang. What the constraints say at the
// present places tells how many freedoms they take: about as many as in the end. What hangs on neither these
// bodies nor such as have their places doesn't count.
std::vector<HXL3_closed_group> HXL3_find_closed_groups(const HXL3_joined_bodies& model,
                                                       const std::vector<int>& bodies,
                                                       const std::vector<char>& is_placed, double size);
