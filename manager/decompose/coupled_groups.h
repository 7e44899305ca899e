#pragma once

#include <vector>

#include "decompose/body_graph.h"

// The smallest groups of bodies that have to be placed simultaneously, in the order of placing. A body that
// isn't coupled is a group of its own. Only constraints among these bodies, and to placed geometry, count.
//
// This is a Dulmage-Mendelsohn decomposition. A maximum matching assigns each equation to a body that has to
// satisfy it. Bodies that depend on each other in a cycle (strongly connected components) are the groups.
std::vector<std::vector<int>> HXL3_find_coupled_groups(const HXL3_body_graph& graph,
                                                       const std::vector<int>& bodies,
                                                       const std::vector<char>& is_placed, double size);
