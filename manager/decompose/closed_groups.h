#pragma once

#include <vector>

#include "decompose/body_graph.h"

// The smallest groups of bodies that hold each other, so that none of them can be placed before the others.
// Those first on which others hang; one that hangs on none of the rest is a group of its own. What the
// constraints say at the present places tells how many freedoms they take: about as many as in the end. What
// hangs on neither these bodies nor such as have their places doesn't count.
std::vector<std::vector<int>> HXL3_find_closed_groups(const HXL3_body_graph& model,
                                                      const std::vector<int>& bodies,
                                                      const std::vector<char>& is_placed, double size);
