#pragma once

#include <optional>
#include <vector>

#include "linked/linked_nodes.h"

// Those points that can move, where nothing but points is linked, and each can be held by so little that it
// keeps its constraints wherever the others go: then it follows them, and the next one has fewer to follow.
// None where that isn't so.
std::optional<std::vector<HXL3_basic_g_node*>> HXL3_find_moving_points(const HXL3_linked_nodes& linked);
