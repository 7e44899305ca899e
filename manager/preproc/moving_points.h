#pragma once

#include <optional>
#include <vector>

#include "linked/linked_nodes.h"

// Those points that can move, where nothing but points is linked, and these have an order in which each keeps
// its constraints wherever those after it move: it has at most three independent ones. None where there is no
// such order.
std::optional<std::vector<HXL3_basic_g_node*>> HXL3_find_moving_points(const HXL3_linked_nodes& linked);
