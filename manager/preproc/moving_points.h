#pragma once

#include <optional>
#include <vector>

#include "linked/linked_nodes.h"

// Finds the points that can move, if all nodes are points, and if they have an order in which each point can
// follow the later ones: it has at most three constraints to these and to known geometry, all independent.
// Returns nothing if there is no such order, or if a point may be at its dead centre.
std::optional<std::vector<HXL3_basic_g_node*>> HXL3_find_moving_points(const HXL3_linked_nodes& linked);
