#pragma once

#include <vector>

#include "nodes/node_lists.h"

// The freedoms of a model, whatever its constraints take (HXL3_enquiries::constraint_balance).

int HXL3_freedoms_of(const HXL3_g_node_list& g_nodes);
// Of a geometry alone, a rigid set as one body, or a variable. Those of the manager's own have none.
int HXL3_freedoms_of(HXL3_basic_g_node& node);
int HXL3_count_rigid_freedoms(HXL3_node_lists& lists);

// The rigid motions that leave all of the geometry in place; 6 when there is none.
int HXL3_rigid_freedoms_of_geometries(const std::vector<HXL3_g_node*>& geometry);
