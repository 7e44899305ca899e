#pragma once

#include <vector>

#include "decompose/body_graph.h"

// The smallest groups of bodies that are coupled: each body has constraints that only another one of its
// group can meet, so they have to be placed simultaneously. Groups come in the order of placing, and a body
// that is coupled with no other is a group of its own. Constraints to bodies that are neither among these nor
// placed don't count.
//
// This is a Dulmage-Mendelsohn decomposition: a maximum matching assigns equations to bodies, and the
// strongly connected components of what then depends on each other are the groups.
std::vector<std::vector<int>> HXL3_find_coupled_groups(const HXL3_body_graph& graph,
                                                       const std::vector<int>& bodies,
                                                       const std::vector<char>& is_placed, double size);
