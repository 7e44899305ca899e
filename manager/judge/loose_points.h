#pragma once

#include <optional>
#include <vector>

#include "linked/linked_nodes.h"

// A point that can keep its constraints wherever its neighbours go can move, and holds none of them. So it
// needs no question, and neither do its constraints: it is left out, and then maybe the next one.
void HXL3_leave_out_loose_points(HXL3_linked_nodes& linked);

// Where nothing but points is linked, and each is held by no more than it can keep, one after the other:
// those of them that can move. Each follows those that hold it.
std::optional<std::vector<HXL3_basic_g_node*>> HXL3_find_moving_points(const HXL3_linked_nodes& linked);
